/*
 * Starts the service with settings taken from the environment, each with a fallback except the
 * sign-up code and installer address, and prints its origin.
 */
import { startService } from './server.ts';

const { origin } = await startService({
  port: Number(process.env.TAVO_SERVICE_PORT ?? 0),
  dataFolder: process.env.TAVO_SERVICE_DATA ?? '.tavo/service',
  pagesFolder: process.env.TAVO_SERVICE_PAGES ?? 'frontend/out',
  publicOrigin: process.env.TAVO_PUBLIC_ORIGIN ?? 'http://127.0.0.1:42117',
  signupCode: process.env.TAVO_SIGNUP_CODE,
  installerUrl: process.env.TAVO_INSTALLER_URL,
});
console.log(`Service: ${origin}`);
