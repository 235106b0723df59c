/*
 * Runs the whole projects page in a browser against a test editor with projects in memory. Each
 * test fills the store through `showProjects`, acts through roles and labels as a user would, and
 * then checks the list, the address or the stored data. The projects store is shared by the
 * module, so it is reset before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Router } from 'wouter';
import { memoryLocation } from 'wouter/memory-location';
import { makeTestEditor, seconds } from '../../../testing/editor.ts';
import { show } from '../../../testing/view.tsx';
import { EditorCore } from '../../editor/core.ts';
import { buildNewProject } from '../../model/project/project.ts';
import { CURRENT_PROJECT_VERSION } from '../../storage/migrations/index.ts';
import { ProjectsPage } from './projects-page.tsx';
import { useProjectsStore } from './projects-store.ts';

const initial = useProjectsStore.getInitialState();
// A width of 1280 brings out the wide header, where one search field is visible; `getByRole` would
// otherwise meet a different layout.
beforeEach(async () => {
  await page.viewport(1280, 800);
  useProjectsStore.setState({ ...initial, sortKey: 'name', sortOrder: 'asc' });
});

/** The page over projects of these names; each is a minute longer than the one before. */
function showProjects(...names: string[]) {
  const { editor, stored } = makeTestEditor();
  for (const [index, name] of names.entries()) {
    // `metadata` is taken apart so that the length can be replaced without changing the built
    // project.
    const { metadata, ...project } = buildNewProject({ name, version: CURRENT_PROJECT_VERSION });
    // The first project has length 0 and the third 120 seconds.
    const duration = seconds(index * 60);
    stored.projects.set(metadata.id, { ...project, metadata: { ...metadata, duration } });
  }
  // Must happen before rendering, since the page gets its editor through this singleton.
  vi.spyOn(EditorCore, 'getInstance').mockReturnValue(editor);
  // Keeps navigation in memory and records it, so following a link leaves the test page in place.
  const { hook, history } = memoryLocation({ path: '/projects', record: true });
  const leave = show(
    <Router hook={hook}>
      <ProjectsPage />
    </Router>,
  );
  return { stored, history, leave };
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const box = (name: string) => page.getByRole('checkbox', { name, exact: true });
/**
 * Reads names from cards only; rows don't use this class, so the list view would give an empty
 * array.
 */
const listed = () => [...document.querySelectorAll('main a .line-clamp-2')].map((name) => name.textContent);

test('projects are found, ordered and opened', async () => {
  const { history } = showProjects('a', 'B', 'My Project');
  // Capitals come before small letters, as in code unit order: B is 66, M is 77, a is 97.
  await expect.poll(listed).toEqual(['B', 'My Project', 'a']);
  await button('Sort ascending').click();
  expect(listed()).toEqual(['a', 'My Project', 'B']);
  const search = page.getByRole('searchbox');
  // Finds "My Project" although the case differs.
  await search.fill('PRO');
  expect(listed()).toEqual(['My Project']);
  await search.fill('없는 것');
  await button('Clear search').click();
  expect(listed()).toHaveLength(3);
  await page.getByRole('link', { name: 'My Project' }).click();
  // The id has 36 characters, the length of a UUID with its hyphens.
  expect(history.at(-1)).toMatch(/^\/editor\?p=[\w-]{36}$/);
});

test('search and selection end with the visit', async () => {
  const { leave } = showProjects('a', 'b');
  await page.getByRole('searchbox').fill('a');
  await box('전체 선택').click();
  leave();
  // The store is not reset between the two visits. A query left at 'a' would hide the second
  // project, so seeing both proves that leaving cleared it.
  showProjects('a', '새 프로젝트');
  await expect.poll(listed).toEqual(['a', '새 프로젝트']);
  await expect.element(box('전체 선택')).not.toBeChecked();
});

test('after the one selected project is deleted nothing is selected any more', async () => {
  const { stored } = showProjects('광고', '여행');
  await box('여행 선택').click();
  await userEvent.click(page.getByRole('link', { name: '여행' }), { button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog).toHaveTextContent("'여행' 프로젝트를 삭제할까요?");
  const confirm = dialog.getByRole('button', { name: '삭제' });
  // The trailing space must leave the button disabled, and the Enter that follows must not get
  // round that.
  await page.getByPlaceholder('DELETE').fill('DELETE ');
  await expect.element(confirm).toBeDisabled();
  await userEvent.keyboard('{Enter}');
  await page.getByPlaceholder('DELETE').fill('DELETE');
  await expect.element(confirm).toBeEnabled();
  await userEvent.keyboard('{Enter}');
  await expect.poll(listed).toEqual(['광고']);
  // Looks at the whole page, so the dialog has to be gone as well as the bulk action.
  await expect.poll(() => button('삭제').elements()).toHaveLength(0);
  expect([...stored.projects.values()].map(({ metadata }) => metadata.name)).toEqual(['광고']);
});

test('"전체 선택" tells of the listed projects, and the bulk actions take all selected ones', async () => {
  showProjects('a', 'b', 'c');
  await box('a 선택').click();
  // Shift extends from a to c and takes b along, which makes all three selected.
  await userEvent.click(box('c 선택'), { modifiers: ['Shift'] });
  await expect.element(box('전체 선택')).toBeChecked();
  await box('b 선택').click();
  await expect.element(box('전체 선택')).toBePartiallyChecked();
  await page.getByRole('searchbox').fill('b');
  // Only b is listed now and it is not selected, while a and c stay selected out of sight.
  await expect.element(box('전체 선택')).not.toBeChecked();
  await button('복제').click();
  await page.getByRole('searchbox').fill('');
  // The copies of the hidden a and c prove that bulk actions ignore the search. They sort first
  // because "(" precedes letters.
  await expect.poll(listed).toEqual(['(1) a', '(1) c', 'a', 'b', 'c']);
  expect(useProjectsStore.getState().selectedProjectIds).toEqual([]);
});

test('a cancelled new name is forgotten; Enter keeps one', async () => {
  showProjects('여행');
  const openRename = async () => {
    await button('Project menu').click();
    await page.getByRole('menuitem', { name: 'Rename' }).click();
  };
  // A locator is looked up at use, so it may be made before the dialog exists and serves both
  // openings.
  const name = page.getByRole('textbox', { name: '새 이름' });
  await openRename();
  await name.fill('휴가');
  await userEvent.keyboard('{Escape}');
  await openRename();
  await expect.element(name).toHaveValue('여행');
  await name.fill('제주');
  await userEvent.keyboard('{Enter}');
  await expect.poll(listed).toEqual(['제주']);
});
