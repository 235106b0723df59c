import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Router, useSearchParams } from 'wouter';
import { memoryLocation } from 'wouter/memory-location';
import { makeGate, makeTestEditor } from '../../../testing/editor.ts';
import { show } from '../../../testing/view.tsx';
import { EditorCore } from '../../editor/core.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { LEAVE_EVENT } from '../../lib/host-contract.ts';
import { useTimelineStore } from '../../panels/timeline/timeline-store.ts';
import { gpuRenderer } from '../../render/gpu-renderer.ts';
import { changeUnclaimed, claimProject } from '../../storage/project-claim.ts';
import { storageService } from '../../storage/storage-service.ts';
import { EditorProvider } from './editor-provider.tsx';

let lab: ReturnType<typeof makeTestEditor>;
beforeEach(() => {
  lab = makeTestEditor();
  vi.spyOn(EditorCore, 'getInstance').mockReturnValue(lab.editor);
});

const ProjectName = () => <h1>{useEditor(({ project }) => project.getActive().metadata.name)}</h1>;

function Page() {
  const [query] = useSearchParams();
  return (
    <EditorProvider projectId={query.get('p') ?? ''}>
      <ProjectName />
    </EditorProvider>
  );
}

function open(path: string) {
  const { hook, searchHook, history, navigate } = memoryLocation({ path, record: true });
  const close = show(
    <Router hook={hook} searchHook={searchHook}>
      <Page />
    </Router>,
  );
  return { history, navigate, close };
}

const heading = page.getByRole('heading');

test('an address without a stored project gets a new one in its place', async () => {
  const { history } = open('/editor?import=a%2Bb.png');
  await expect.element(heading).toHaveTextContent('Untitled Project');
  expect(history).toEqual([expect.stringMatching(/^\/editor\?import=a%2Bb\.png&p=[\w-]{36}$/)]);
  expect(lab.stored.projects.size).toBe(1);
});

test('a project that cannot be read is not replaced by an empty one', async () => {
  vi.spyOn(lab.stored.storage, 'loadProject').mockRejectedValue(new Error('The file was not found'));
  open('/editor?p=mine');
  await expect.element(page.getByRole('alert')).toHaveTextContent('The file was not found');
  expect(lab.stored.projects.size).toBe(0);
});

test('a new project that is lost at once is not made again and again', async () => {
  vi.spyOn(lab.stored.storage, 'loadProject').mockResolvedValue(null);
  open('/editor');
  await expect.element(page.getByRole('alert')).toHaveTextContent('not found');
  expect(lab.stored.projects.size).toBe(1);
});

test('a project that another window has open is opened once it is closed there', async () => {
  const { project } = lab.editor;
  const id = await project.createNewProject({ name: 'Mine' });
  project.closeProject();
  const otherWindow = claimProject(id);
  open(`/editor?p=${id}`);
  await expect.element(page.getByText('다른 창에 열려 있는 프로젝트예요.')).toBeVisible();
  expect(project.getActiveOrNull()).toBeNull();
  otherWindow.release();
  await expect.element(heading).toHaveTextContent('Mine');
});

test('a project that is left before it has begun to load stays closed', async () => {
  const { project } = lab.editor;
  const id = await project.createNewProject({ name: 'Mine' });
  project.closeProject();
  const graphics = makeGate();
  const starting = vi.spyOn(gpuRenderer, 'initializeGpuRenderer').mockReturnValue(graphics.opened);
  const loading = vi.spyOn(lab.stored.storage, 'loadProject');
  const { close } = open(`/editor?p=${id}`);
  await expect.poll(() => starting.mock.calls).toHaveLength(1);
  close();
  graphics.open();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(loading).not.toHaveBeenCalled();
});

test('a project that is opened again while it is being stored is not given to the window that waits for it', async () => {
  const { project } = lab.editor;
  const id = await project.createNewProject({ name: 'Mine' });
  project.closeProject();
  const { close } = open(`/editor?p=${id}`);
  await expect.element(heading).toHaveTextContent('Mine');
  const otherWindow = vi.fn();
  void navigator.locks.request(`project:${id}`, otherWindow);
  const disk = makeGate();
  const { saveProject } = lab.stored.storage;
  vi.spyOn(lab.stored.storage, 'saveProject').mockImplementation((input) =>
    disk.opened.then(() => saveProject(input)),
  );
  close();
  open(`/editor?p=${id}`);
  disk.open();
  await expect.element(heading).toHaveTextContent('Mine');
  expect(otherWindow).not.toHaveBeenCalled();
});

test('the ripple switch reaches the edits', async () => {
  open('/editor');
  await expect.element(heading).toBeVisible();
  for (const isOn of [true, false]) {
    useTimelineStore.setState({ rippleEditingEnabled: isOn });
    await expect.poll(() => lab.editor.command.isRippleEnabled).toBe(isOn);
  }
});

test('a project that another window has open is neither renamed nor deleted', async () => {
  const { project } = lab.editor;
  vi.spyOn(lab.stored.storage, 'changeUnclaimed').mockImplementation(changeUnclaimed);
  const id = await project.createNewProject({ name: 'Mine' });
  project.closeProject();
  const otherWindow = makeGate();
  void navigator.locks.request(`project:${id}`, () => otherWindow.opened);
  await project.renameProject({ id, name: 'Theirs' });
  await project.deleteProjects({ ids: [id] });
  expect(lab.stored.projects.get(id)?.metadata.name).toBe('Mine');
  expect(lab.notices.map(({ error }) => String(error))).toEqual(
    Array(2).fill(expect.stringContaining('다른 창')),
  );

  otherWindow.open();
  open(`/editor?p=${id}`);
  await expect.element(heading).toBeVisible();
  await project.renameProject({ id, name: 'Still mine' });
  await expect.element(heading).toHaveTextContent('Still mine');
});

test('closing the window asks first, also while the change is still being typed', async () => {
  open('/editor');
  await expect.element(heading).toBeVisible();
  const { scenes, save } = lab.editor;
  const tryToClose = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  await save.flush();
  expect(tryToClose()).toBe(false);
  show(<textarea onBlur={() => void scenes.toggleBookmark({ time: 0 })} />);
  document.querySelector('textarea')?.focus();
  expect(tryToClose()).toBe(true);
});

test('the Studio can wait until the edits of an editor that it puts out of sight are stored', async () => {
  open('/editor');
  await expect.element(heading).toBeVisible();
  const { project, save, scenes } = lab.editor;
  await save.flush();
  void scenes.toggleBookmark({ time: 0 });
  const detail: Promise<unknown>[] = [];
  // It may have been painted just before it listens.
  await expect
    .poll(() => dispatchEvent(new CustomEvent(LEAVE_EVENT, { detail })) && detail.length)
    .toBeGreaterThan(0);
  await Promise.all(detail);
  const { id } = project.getActive().metadata;
  expect(lab.stored.projects.get(id)?.scenes[0]?.bookmarks).toHaveLength(1);
});

test('leaving the page by the back button stores and closes the project', async () => {
  const last = { save: vi.fn(), close: vi.fn() };
  vi.spyOn(storageService, 'openLastSave').mockResolvedValue(last);
  const { project, scenes } = lab.editor;
  const id = await project.createNewProject({ name: 'Mine' });
  const { close } = open(`/editor?p=${id}`);
  await expect.element(heading).toBeVisible();
  const disk = makeGate();
  const { saveProject } = lab.stored.storage;
  vi.spyOn(lab.stored.storage, 'saveProject').mockImplementation((input) =>
    disk.opened.then(() => saveProject(input)),
  );
  void scenes.toggleBookmark({ time: 0 });
  close();
  // Closing the window asks until it is stored, and stores it at once for who agrees.
  await expect.poll(() => dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false);
  expect(last.save).toHaveBeenCalled();
  disk.open();
  await expect.poll(() => project.getActiveOrNull()).toBeNull();
  await expect.poll(() => last.close.mock.calls).toHaveLength(1);
  expect(lab.stored.projects.get(id)?.scenes[0]?.bookmarks).toHaveLength(1);
});
