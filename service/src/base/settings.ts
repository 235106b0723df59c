export interface ServiceSettings {
  /** 0 takes any free port. */
  readonly port: number;
  readonly dataFolder: string;
  /** The Studio's built pages. */
  readonly pagesFolder: string;
  /** The origin that pages see; addresses of stored files begin with it. */
  readonly publicOrigin: string;
  /** A sign-up code that is never used up. */
  readonly signupCode?: string | undefined;
  /** Where the desktop application is downloaded from. */
  readonly installerUrl?: string | undefined;
}
