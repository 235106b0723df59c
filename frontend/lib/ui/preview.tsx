interface MediaPreviewProps {
  /** "image", "video" or "audio"; any other kind shows nothing. */
  kind: string;
  url: string;
  alt?: string;
  className?: string;
  muted?: boolean;
  /** With "metadata", a sound shows its length before it is played. */
  preload?: 'metadata';
}

/** Its first picture takes megabytes, and one of the few connections that all requests share. */
function loadWhenSeen(film: HTMLMediaElement | null) {
  if (!film) return;
  const observer = new IntersectionObserver((seen) => {
    if (!seen.at(-1)?.isIntersecting) return;
    film.preload = 'metadata';
    observer.disconnect();
  });
  observer.observe(film);
  return () => observer.disconnect();
}

/** A picture or a player, which loads as little as it can until it is seen or played. */
export function MediaPreview({ kind, url, alt = '', className, muted, preload }: MediaPreviewProps) {
  if (kind === 'image')
    return (
      <img className={className} src={url} alt={alt} loading="lazy" decoding="async" draggable={false} />
    );
  if (kind !== 'video' && kind !== 'audio') return null;
  const Player = kind;
  return (
    <Player
      className={className}
      src={url}
      controls
      muted={muted}
      preload={(kind === 'audio' && preload) || 'none'}
      ref={kind === 'video' ? loadWhenSeen : undefined}
    />
  );
}
