import { useEffect, useRef, useState } from 'react';
import { studioApi } from '../api/index.ts';

interface GoogleIdentity {
  initialize(options: { client_id: string; callback: (response: { credential: string }) => void }): void;
  renderButton(place: HTMLElement, look: Record<string, string | number>): void;
}

declare global {
  interface Window {
    google?: { accounts?: { id?: GoogleIdentity } };
  }
}

const SCRIPT = 'https://accounts.google.com/gsi/client';
let script: Promise<void> | undefined;

const loadScript = () => {
  script ??= new Promise((resolve, reject) => {
    const element = document.createElement('script');
    element.src = SCRIPT;
    element.async = true;
    element.onload = () => resolve();
    element.onerror = () => {
      script = undefined;
      reject(new Error('The sign-in script did not load.'));
    };
    document.head.append(element);
  });
  return script;
};

/** Starts Google's sign-in when the service names a client; tells whether its button can be drawn. */
export function useGoogleSignIn(onCredential: (credential: string) => void): boolean {
  const [ready, setReady] = useState(false);
  const newest = useRef(onCredential);
  newest.current = onCredential;
  useEffect(() => {
    let gone = false;
    const start = async () => {
      const { client_id } = await studioApi.getGoogleClientId();
      if (!client_id || gone) return;
      if (!window.google?.accounts?.id) await loadScript();
      const identity = window.google?.accounts?.id;
      if (!identity || gone) return;
      identity.initialize({ client_id, callback: ({ credential }) => newest.current(credential) });
      setReady(true);
    };
    // Without Google the panel works all the same.
    start().catch(() => {});
    return () => {
      gone = true;
    };
  }, []);
  return ready;
}

export function drawGoogleButton(place: HTMLElement, text: 'signup_with' | 'signin_with'): void {
  place.replaceChildren();
  window.google?.accounts?.id?.renderButton(place, {
    theme: 'outline',
    size: 'large',
    width: 280,
    locale: 'ko',
    text,
  });
}
