import { DropdownMenu as Menu } from 'radix-ui';
import { type ReactNode, useEffect, useRef } from 'react';
import type { LibraryFolder } from '../../../../lib/api/index.ts';
import { openTool } from '../../../../lib/host/messages.ts';
import { isPlayable, isWorkflowFolder, type LibraryTile } from '../../rules/tiles.ts';
import {
  deleteTile,
  moveToFolder,
  openInCanvas,
  openInNewTab,
  openTile,
  type TileMenuState,
  useLibrary,
} from '../../state/library.ts';
import { openAsVideo } from '../../state/results.ts';
import { reuseGeneration } from '../../state/start.ts';
import { Sign } from '../sign.tsx';

const Entry = ({ onSelect, children }: { onSelect: () => unknown; children: ReactNode }) => (
  <Menu.Item className="menu-item" onSelect={onSelect}>
    <span className="max-w-64 truncate">{children}</span>
  </Menu.Item>
);

function Submenu({ id, label, children }: { id: string; label: string; children: ReactNode }) {
  return (
    <Menu.Sub>
      <Menu.SubTrigger data-submenu={id} className="menu-item justify-between">
        {label}
        <span className="text-soft" aria-hidden="true">
          ▸
        </span>
      </Menu.SubTrigger>
      <Menu.Portal>
        <Menu.SubContent className="menu max-h-[300px]" sideOffset={4} collisionPadding={8} loop>
          {children}
        </Menu.SubContent>
      </Menu.Portal>
    </Menu.Sub>
  );
}

function FolderEntries({ tile, folders }: { tile: LibraryTile; folders: readonly LibraryFolder[] }) {
  const workflows = folders.filter(isWorkflowFolder);
  const heading = 'px-2.5 py-1 text-xs font-semibold text-soft';
  return (
    <div className="flex gap-1">
      <Menu.Group className="grow">
        {workflows.length > 0 && <Menu.Label className={heading}>일반 폴더</Menu.Label>}
        <Entry onSelect={() => moveToFolder(tile, null)}>📥 받은함</Entry>
        {folders
          .filter((folder) => !isWorkflowFolder(folder))
          .map(({ id, name, group_name }) => (
            <Entry key={id} onSelect={() => moveToFolder(tile, id)}>
              📁 {group_name && `${group_name} · `}
              {name}
            </Entry>
          ))}
      </Menu.Group>
      {workflows.length > 0 && (
        <Menu.Group className="border-l border-line pl-1">
          <Menu.Label className={heading}>워크플로우</Menu.Label>
          {workflows.map(({ id, name }) => (
            <Entry key={id} onSelect={() => moveToFolder(tile, id)}>
              🧩 {name}
            </Entry>
          ))}
        </Menu.Group>
      )}
    </div>
  );
}

function AppEntries({ tile }: { tile: LibraryTile }) {
  const url = new URL(tile.url, location.origin).href.slice(0, 1500);
  return (
    <>
      {tile.modality === 'image' && (
        <Entry onSelect={() => openAsVideo({ prompt: tile.prompt, url })}>
          🎬 비디오 만들기 — 시작 프레임으로
        </Entry>
      )}
      <Entry onSelect={() => openTool({ app: 'tools', src: url })}>🛠️ 도구 — 파일 변환</Entry>
    </>
  );
}

function OpenMenu({ tile, x, y, opener, submenu }: TileMenuState) {
  const folders = useLibrary((state) => state.folders);
  const content = useRef<HTMLDivElement>(null);
  // Once the menu has its place. A submenu is opened as by its key, which takes the focus into it.
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      const entry = content.current?.querySelector<HTMLElement>(
        submenu ? `[data-submenu=${submenu}]` : '[role=menuitem]',
      );
      entry?.focus();
      if (submenu) entry?.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }));
    });
    return () => cancelAnimationFrame(frame);
  }, [submenu]);
  return (
    <Menu.Root open onOpenChange={() => useLibrary.setState({ menu: undefined })} modal={false}>
      <Menu.Trigger asChild>
        <span className="unzoomed fixed" style={{ left: x, top: y }} />
      </Menu.Trigger>
      <Menu.Portal>
        <Menu.Content
          ref={content}
          className="menu min-w-52"
          aria-label="생성물 메뉴"
          aria-labelledby={undefined}
          align="start"
          collisionPadding={8}
          loop
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            // A dialog that the choice opened has the focus by now, and keeps it.
            if (document.activeElement === document.body)
              opener.querySelector('button')?.focus({ preventScroll: true });
          }}
        >
          {tile.wfId ? (
            <>
              <Entry onSelect={() => openInCanvas(tile)}>🧩 Canvas 에서 열기</Entry>
              <Entry onSelect={() => openTile(tile)}>↗ 세션 열기</Entry>
              <Entry onSelect={() => reuseGeneration(tile)}>↻ 이 결과만 다시 생성</Entry>
            </>
          ) : (
            <Entry onSelect={() => openTile(tile)}>↗ 열기</Entry>
          )}
          {tile.modality !== 'text' && (
            <Entry onSelect={() => openInNewTab(tile)}>
              <Sign of="⧉" /> 원본 새 탭에서 보기
            </Entry>
          )}
          {(isPlayable(tile) || tile.modality === 'document') && (
            <Submenu id="apps" label="🔗 연결 프로그램">
              <AppEntries tile={tile} />
            </Submenu>
          )}
          {folders.length > 0 && (
            <Submenu id="folders" label="📂 폴더로 이동">
              <FolderEntries tile={tile} folders={folders} />
            </Submenu>
          )}
          <Menu.Separator className="my-1 border-t border-line" />
          <Entry onSelect={() => deleteTile(tile)}>✕ 삭제</Entry>
        </Menu.Content>
      </Menu.Portal>
    </Menu.Root>
  );
}

export function TileMenu() {
  const menu = useLibrary((state) => state.menu);
  return menu && <OpenMenu key={`${menu.x} ${menu.y}`} {...menu} />;
}
