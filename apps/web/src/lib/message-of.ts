/** What a thrown value says, if anything. */
export const messageOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;
