import palette from '../../../apps/web/src/ui/palette.css?raw';
import mark from '../../resources/mark.svg?raw';

export function esc(value: unknown): string {
  const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
  return String(value ?? '').replace(/[&<>"]/g, (sign) => entities[sign] ?? sign);
}

/** Stands on its own: it is shown when nothing else can be loaded. Without `retryUrl` it tries its own address again. */
export function offlineHtml(detail: unknown, retryUrl = ''): string {
  return `<!doctype html>
<html lang="ko">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>TAVO LABS</title>
<script>
try {
  const theme = localStorage.getItem('st_theme');
  if (theme === 'light' || theme === 'dark') document.documentElement.dataset.theme = theme;
} catch {}
</script>
<style>
${palette}
:root { color-scheme: light dark; }
:root[data-theme=light] { color-scheme: light; }
:root[data-theme=dark] { color-scheme: dark; }
* { box-sizing: border-box; }
body { margin: 0; min-height: 100vh; display: flex; flex-direction: column; background: var(--background); color: var(--foreground);
  font: 15px/1.6 Pretendard, 'Apple SD Gothic Neo', 'Malgun Gothic', 'Noto Sans KR', NanumGothic, sans-serif; word-break: keep-all; user-select: none; }
header { display: flex; align-items: center; gap: 10px; padding: 14px 20px; border-bottom: 1px solid var(--border); font-weight: 700; letter-spacing: .02em; }
header svg { display: block; width: 26px; height: 26px; }
main { flex: 1; display: grid; place-items: center; padding: 24px; }
section { width: 100%; max-width: 420px; padding: 40px 32px 24px; border: 1px solid var(--border); border-radius: 12px; background: var(--panel); text-align: center; }
.signal { display: inline-grid; place-items: center; width: 72px; height: 72px; border-radius: 50%; background: var(--secondary); color: var(--primary); }
.signal svg { width: 34px; height: 34px; }
.label { margin: 20px 0 4px; color: var(--primary); font-size: 13px; font-weight: 700; }
h1 { margin: 0 0 8px; font-size: 22px; line-height: 1.4; }
.text { margin: 0 0 24px; color: var(--muted-foreground); }
button { width: 100%; padding: 12px; border: 0; border-radius: 6px; background: var(--foreground); color: var(--background); font: inherit; font-weight: 700; cursor: pointer; }
button:hover { opacity: .9; }
:focus-visible { outline: 2px solid var(--ring); }
footer { margin-top: 28px; padding-top: 16px; border-top: 1px solid var(--border); color: var(--muted-foreground); font-size: 13px; }
footer p { margin: 0 0 6px; }
summary { display: inline-block; padding: 2px 6px; border-radius: 6px; cursor: pointer; text-decoration: underline; text-underline-offset: 3px; }
code { display: block; margin-top: 8px; font-size: 12px; overflow-wrap: anywhere; user-select: text; }
</style>
</head>
<body data-retry="${esc(retryUrl)}">
<header><span aria-hidden="true">${mark}</span>TAVO LABS</header>
<main>
<section>
<span class="signal"><svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="M12 20h.01M8.5 16.4a5 5 0 0 1 7 0M5 12.9a10 10 0 0 1 5.2-2.7M19 12.9a10 10 0 0 0-2-1.5M2 8.8a15 15 0 0 1 4.2-2.6M22 8.8A15 15 0 0 0 10.7 5M2 2l20 20"/></svg></span>
<p class="label">연결 상태</p>
<h1>네트워크 연결이 안 되어 있어요</h1>
<p class="text">인터넷 연결을 확인한 뒤 다시 시도해 주세요.</p>
<button type="button">새로고침</button>
<footer>
<p>인터넷 연결이 돌아오면 자동으로 다시 시도해요.</p>
<details><summary>연결 정보</summary><code>${esc(detail)}</code></details>
</footer>
</section>
</main>
<script>
const retry = () => document.body.dataset.retry ? location.replace(document.body.dataset.retry) : location.reload();
document.querySelector('button').addEventListener('click', retry);
addEventListener('online', retry);
// The service can be away while the line is there. At a data address, this asks nobody.
setInterval(() => fetch('/studio/', { method: 'HEAD', signal: AbortSignal.timeout(3000) }).then(({ ok }) => ok && retry(), () => {}), 3000);
</script>
</body>
</html>
`;
}
