import { app } from 'electron';

/**
 * A restart into a downloaded update. The installer soon ends the application, whatever that still asks, so it has to
 * wait until all windows have closed:
 *
 *     none --begin--> closing --all have closed--> installing
 *      ^                 |
 *      '--one stays open-'
 */
export class UpdateRestart {
  /** Set while closing. */
  #install: (() => void) | undefined;

  constructor() {
    app.on('will-quit', (event) => {
      const install = this.#install;
      if (!install) return;
      this.#install = undefined;
      event.preventDefault();
      install();
    });
  }

  /** `install` quits the application in its turn. */
  begin(install: () => void): void {
    this.#install = install;
    app.quit();
  }

  callOff(): void {
    this.#install = undefined;
  }
}
