import type { MouseEvent, ReactNode } from 'react';
import { sayDialog } from '../../lib/ui/dialogs.ts';
import { Header } from './header.tsx';
import { CONTACT_LINK, PLANS, PRODUCTS } from './offer.ts';

const INSTALLER = '/api/download/desktop';

/** Asks first: without an installer, the link would lead to the service's bare refusal. */
async function download(event: MouseEvent): Promise<void> {
  event.preventDefault();
  const answer = await fetch(INSTALLER, { redirect: 'manual' }).catch(() => undefined);
  if (answer?.ok || answer?.type === 'opaqueredirect') location.assign(INSTALLER);
  else await sayDialog('다운로드가 아직 준비 중이에요 — 곧 내려받을 수 있어요.', { title: '잠시만요' });
}

const DownloadLink = ({ children }: { children: string }) => (
  <a className="btn-main px-6 py-3 text-lg" href={INSTALLER} onClick={download}>
    {children}
  </a>
);

function Section({
  id,
  title,
  line,
  children,
}: {
  id: string;
  title: string;
  line: string;
  children: ReactNode;
}) {
  return (
    <section id={id} className="mx-auto flex max-w-5xl scroll-mt-16 flex-col items-center px-5 py-16">
      <h2 className="text-3xl font-bold">{title}</h2>
      <p className="mt-3 mb-10 text-center text-balance text-soft">{line}</p>
      {children}
    </section>
  );
}

export function LandingPage() {
  return (
    <div>
      <Header />
      <main>
        <section className="flex flex-col items-center bg-radial-[at_50%_0%] from-brand/20 to-transparent to-70% px-5 pt-20 pb-16 text-center sm:pt-32 sm:pb-24">
          <h1 className="max-w-3xl text-4xl leading-tight font-extrabold tracking-tight text-balance sm:text-6xl">
            팀을 위한 AI 크리에이티브 스튜디오
          </h1>
          <p className="mt-6 text-lg leading-relaxed text-soft sm:text-xl">
            이미지·비디오·오디오·채팅 생성과 워크플로우를 하나의 플랫폼에서.
            <br />
            기업과 학교의 AI 교육·제작을 위해 만들었습니다.
          </p>
          <div className="mt-10 flex flex-wrap justify-center gap-3">
            <DownloadLink>⬇️ Windows용 다운로드</DownloadLink>
            <a className="btn-line px-6 py-3 text-lg" href="#pricing">
              도입 안내
            </a>
          </div>
          <p className="mt-5 text-sm text-soft">
            데스크톱 앱에서 로그인하면 바로 시작됩니다 — 계정은 도입 문의로 발급해드려요.
          </p>
        </section>

        <Section
          id="products"
          title="다운로드"
          line="Studio 와 Edit 이 담긴 데스크톱 앱입니다. 편집·미리보기는 내 PC 에서 돌아가고, AI 생성만 서버를 사용해요."
        >
          <div className="mb-10 grid w-full gap-4 md:grid-cols-3">
            {PRODUCTS.map(({ emoji, name, description }) => (
              <article key={name} className="card p-7">
                <span
                  className="flex size-12 items-center justify-center rounded-xl bg-brand/10 text-2xl"
                  aria-hidden="true"
                >
                  {emoji}
                </span>
                <h3 className="mt-4 text-xl font-bold">{name}</h3>
                <p className="mt-2 leading-relaxed text-soft">{description}</p>
              </article>
            ))}
          </div>
          <DownloadLink>⬇️ TAVO LABS 다운로드</DownloadLink>
          <p className="mt-3 text-sm text-soft">Windows 10/11 · 약 107MB · 무료 설치</p>
        </Section>

        <Section
          id="pricing"
          title="요금"
          line="조직 규모에 맞춘 플랜으로 운영합니다. 온라인 결제는 준비 중이며, 지금은 문의를 남기시면 하루 안에 안내드립니다."
        >
          <div className="grid w-full gap-x-4 gap-y-6 md:grid-cols-3">
            {PLANS.map(({ name, description, points, favourite }) => (
              <article
                key={name}
                className={`card relative flex flex-col p-7 ${favourite ? 'ring-2 ring-brand' : ''}`}
              >
                {favourite && (
                  <span className="absolute -top-3 left-7 rounded-full bg-brand px-3 py-1 text-xs font-semibold text-on-brand">
                    가장 많이 선택
                  </span>
                )}
                <h3 className="text-xl font-bold">{name}</h3>
                <p className="mt-1 text-soft">{description}</p>
                <ul className="my-6 flex flex-1 flex-col gap-2">
                  {points.map((point) => (
                    <li key={point} className="before:mr-2 before:text-brand before:content-['✓']">
                      {point}
                    </li>
                  ))}
                </ul>
                <a className={`py-2.5 ${favourite ? 'btn-main' : 'btn-line'}`} href={CONTACT_LINK}>
                  도입 문의
                </a>
              </article>
            ))}
          </div>
        </Section>
      </main>
      <footer className="mt-8 border-t border-line py-8 text-center">
        <a className="btn-small" href={CONTACT_LINK}>
          도입 문의
        </a>
      </footer>
    </div>
  );
}
