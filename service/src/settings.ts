export interface ServiceSettings {
  /** 0 takes any free port. */
  readonly port: number;
  readonly dataFolder: string;
  /** The Studio's built pages. */
  readonly pagesFolder: string;
  /** The origin that pages see; addresses of stored files begin with it. */
  readonly publicOrigin: string;
  /** With a code, people who know it can make accounts. */
  readonly signupCode?: string | undefined;
}
