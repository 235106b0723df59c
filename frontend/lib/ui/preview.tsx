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
      preload={preload ?? (kind === 'video' ? 'metadata' : 'none')}
    />
  );
}
