import { useEffect, useState } from 'react';
import { studioApi, type User } from '../api/index.ts';

/** For a page that belongs in the host's frame. */
export const isEmbedded = (): boolean => Boolean(new URLSearchParams(location.search).get('embed'));

/** The signed-in user, once known. Nobody, or one whom the page doesn't admit, is sent to the home page. */
export function useAdmittedUser(admits: (user: User) => boolean): User | undefined {
  const [user, setUser] = useState<User>();
  useEffect(() => {
    const sendHome = () => location.replace('/');
    studioApi.me().then((me) => (admits(me) ? setUser(me) : sendHome()), sendHome);
  }, [admits]);
  return user;
}
