/** Where the application and its development service listen. */
import { connect } from 'node:net';

export const PORT = Number(process.env.TAVO_PORT) || 42117;
export const SERVICE_PORT = PORT + 1;

export function listens(port) {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1');
    // Where nobody listens, the system may connect a port with itself.
    socket.on('connect', () => resolve(socket.localPort !== port) || socket.destroy());
    socket.on('error', () => resolve(false));
  });
}
