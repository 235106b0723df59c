const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;

export function formatBytes({ bytes }: { bytes: number }): string {
  if (bytes <= 0) return '0 MB';
  const megabytes = bytes / MEGABYTE;
  if (megabytes < 1) return `${Math.max(1, Math.round(bytes / KILOBYTE))} KB`;
  if (megabytes < 1000) return `${megabytes < 10 ? megabytes.toFixed(1) : Math.round(megabytes)} MB`;
  return `${(megabytes / 1024).toFixed(2)} GB`;
}

export function formatMbps({ bps }: { bps: number }): string {
  const mbps = bps / 1_000_000;
  return `${mbps < 10 ? mbps.toFixed(1) : Math.round(mbps)} Mbps`;
}

export function formatDuration({ seconds }: { seconds: number }): string {
  const whole = Math.max(0, Math.round(seconds));
  return whole < 60 ? `${whole}초` : `${Math.floor(whole / 60)}분 ${whole % 60}초`;
}
