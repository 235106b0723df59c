/** What the service must take too: an address may hold a prompt of 2000 Korean letters, at nine bytes each, and a step's other values. */
export const LONGEST_HEAD = 64 * 1024;
