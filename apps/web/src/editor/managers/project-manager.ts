import type { ExportOptions, ExportResult } from '../../export/types.ts';
import { DEFAULTS } from '../../model/elements/defaults.ts';
import { getElementFontFamilies } from '../../model/elements/queries.ts';
import { buildNewProject } from '../../model/project/project.ts';
import { getProjectDurationFromScenes } from '../../model/project/scenes.ts';
import type {
  MediaAsset,
  Project,
  ProjectMetadata,
  ProjectSettings,
  TimelineViewState,
} from '../../model/project/types.ts';
import { getRaisedProjectFpsForImportedMedia } from '../../model/time/frame-rate.ts';
import type { FrameRate } from '../../model/time/types.ts';
import { CURRENT_PROJECT_VERSION } from '../../storage/migrations/index.ts';
import { type MigrationState, NO_MIGRATION } from '../../storage/migrations/run.ts';
import { UpdateProjectSettingsCommand } from '../commands/settings.ts';
import { copyProjects } from '../copy-projects.ts';
import type { Editor } from '../editor.ts';
import { ExportRun, type ExportState } from '../export-run.ts';
import { Observable, together } from '../observable.ts';
import { filterAndSortProjects, type ProjectSortOption } from '../project-list.ts';
import { ProjectThumbnail } from '../project-thumbnail.ts';
import type { EditorServices } from '../services.ts';
import type { FilmScene } from './renderer-manager.ts';

export type SaveResult = { readonly success: true } | { readonly success: false; readonly error: unknown };

/** Nothing is stored under the id, as opposed to a project that can't be read. */
export class ProjectNotFoundError extends Error {
  constructor({ id }: { id: string }) {
    super(`Project with id ${id} not found`);
    this.name = 'ProjectNotFoundError';
  }
}

const SOME_NOT_FOUND = {
  title: 'Projects not found',
  error: new Error('Some projects could not be found'),
};

const distinct = (ids: readonly string[]): string[] => [...new Set(ids)];

/** The stored projects, and the one that is open. */
export class ProjectManager extends Observable {
  readonly #editor: Editor;
  readonly #services: EditorServices;
  #active: Project | null = null;
  #savedProjects: readonly ProjectMetadata[] = [];
  #isLoading = true;
  #isInitialized = false;
  #migrations: Promise<void> | null = null;
  #migrationState = NO_MIGRATION;
  readonly #exportRun = new ExportRun(() => this.notify());
  readonly #thumbnail: ProjectThumbnail;
  #isLoadingProject = false;
  /** Counts what opens or closes a project: whoever finds a newer number after a wait has been overtaken. */
  #opening = 0;
  /** The page of the open project is gone. */
  #isLeft = false;
  /** Writes of stored projects, one after another, so that the newest name and scenes stay. */
  #writes: Promise<unknown> = Promise.resolve();

  constructor(editor: Editor, services: EditorServices) {
    super();
    this.#editor = editor;
    this.#services = services;
    this.#thumbnail = new ProjectThumbnail(editor, services);
  }

  // Opening and closing

  /** Opens a new project and gives its id. */
  async createNewProject({ name }: { name: string }): Promise<string> {
    const opening = ++this.#opening;
    const project = buildNewProject({ name, version: CURRENT_PROJECT_VERSION });
    try {
      if (!(await this.#storeOpenProject())) this.#keepOpen();
      if (opening === this.#opening) {
        this.#open(project);
        this.#endLoad();
      }
      await this.#inOrder(() => this.#services.storage.saveProject({ project }));
    } catch (error) {
      // Left open, empty and unseen, it would keep every other project from being opened.
      if (this.#active?.scenes === project.scenes) this.closeProject();
      this.#services.showError({ title: '새 프로젝트를 저장하지 못했어요', error });
      throw error;
    }
    this.updateMetadata(project);
    return project.metadata.id;
  }

  /** Opens a stored project, unless another one is opened or this one closed before it has loaded. */
  async loadProject({ id }: { id: string }): Promise<void> {
    const opening = ++this.#opening;
    const isOvertaken = () => opening !== this.#opening;
    this.#isLoadingProject = true;
    if (!this.#isInitialized) this.#setLoading(true);
    try {
      const isStored = await this.#storeOpenProject();
      if (isOvertaken()) return;
      if (!isStored) return this.#keepOpen({ wanted: id });
      this.#close();
      await this.ensureStorageMigrations();
      const stored = await this.#readProject(id);
      if (isOvertaken()) return;
      if (!stored) throw new ProjectNotFoundError({ id });
      this.#editor.save.pause(); // its arrival is no change
      this.#open(stored.project);
      this.#editor.save.resume();
      const families = stored.project.scenes.flatMap(({ tracks }) => getElementFontFamilies({ tracks }));
      await Promise.all([
        this.#loadMedia(stored.project),
        this.#services.loadFonts({ families: distinct(families) }),
      ]);
      if (!isOvertaken() && !stored.project.metadata.thumbnail) void this.updateThumbnailFromTimeline();
    } finally {
      if (!isOvertaken()) this.#endLoad();
    }
  }

  /** Closes the project as it is; `prepareExit` stores it first. */
  closeProject(): void {
    this.#opening++;
    this.#close();
    this.#endLoad();
  }

  /** Stores everything before the editor is left. False means that it could not: the project had better stay open. */
  async prepareExit(): Promise<boolean> {
    if (!this.#active) return true;
    await this.updateThumbnailFromTimeline();
    return this.#editor.save.flush();
  }

  /** The project's page goes. Closes it once it is stored, however long that takes, unless it is shown again before. */
  async storeAndClose(): Promise<void> {
    this.#opening++; // also what still loads
    this.#endLoad();
    this.#isLeft = true;
    while (this.#isLeft && !(await this.prepareExit())) await this.#editor.save.untilRecovered();
    if (this.#isLeft) this.#close();
  }

  /** Writes the open project. It never fails, but says whether it wrote. */
  async saveCurrentProject(): Promise<SaveResult> {
    const id = this.#active?.metadata.id;
    const thumbnail = await this.#thumbnail.renderThumbnailForSave();
    try {
      await this.#inOrder(async () => {
        if (!this.#active || this.#active.metadata.id !== id) return;
        const { scenes } = this.#active;
        const changes = {
          ...(thumbnail && { thumbnail }),
          duration: getProjectDurationFromScenes({ scenes }),
          updatedAt: new Date(),
        };
        const project = withMetadata(this.#active, changes);
        await this.#services.storage.saveProject({ project });
        if (this.#active?.metadata.id === id) this.#active = withMetadata(this.#active, changes);
        this.updateMetadata(project);
      });
      return { success: true };
    } catch (error) {
      return { success: false, error };
    }
  }

  /** Brings the stored projects to the current format, once for all who ask. */
  ensureStorageMigrations(): Promise<void> {
    this.#migrations ??= this.#services.storage.ensureMigrations({
      onProgress: (state) => {
        this.#migrationState = state;
        this.notify();
      },
    });
    return this.#migrations;
  }

  getMigrationState(): MigrationState {
    return this.#migrationState;
  }

  /** Whether the list of projects or a project is being read. */
  getIsLoading(): boolean {
    return this.#isLoading;
  }

  // The open project

  getActive(): Project {
    if (!this.#active) throw new Error('No active project');
    return this.#active;
  }

  getActiveOrNull(): Project | null {
    return this.#active;
  }

  setActiveProject({ project }: { project: Project }): void {
    this.#active = project;
    this.notify();
  }

  /** Lays new values over the open project, if there is one. */
  updateActive(changes: Partial<Project>): void {
    if (!this.#active) return;
    const project = withMetadata({ ...this.#active, ...changes }, { updatedAt: new Date() });
    this.setActiveProject({ project });
  }

  async updateSettings(input: { settings: Partial<ProjectSettings>; pushHistory?: boolean }): Promise<void> {
    if (!this.#active) return;
    const { settings } = input;
    const command = new UpdateProjectSettingsCommand({
      ...settings,
      ...(settings.canvasSize && { isCanvasSizeChosen: true }),
    });
    if (input.pushHistory ?? true) this.#editor.command.execute({ command });
    else command.execute(this.#editor);
  }

  /** A faster film raises the project's frame rate; gives the new one. Not a step of the history. */
  ratchetFpsForImportedMedia(input: { importedAssets: readonly MediaAsset[] }): FrameRate | null {
    if (!this.#active) return null;
    const { fps: currentFps } = this.#active.settings;
    const fps = getRaisedProjectFpsForImportedMedia({ ...input, currentFps });
    if (fps) new UpdateProjectSettingsCommand({ fps }).execute(this.#editor);
    return fps;
  }

  getTimelineViewState(): TimelineViewState {
    return this.#active?.timelineViewState ?? DEFAULTS.timeline.viewState;
  }

  setTimelineViewState({ viewState }: { viewState: TimelineViewState | null }): void {
    if (!this.#active) return;
    this.setActiveProject({ project: { ...this.#active, timelineViewState: viewState ?? undefined } });
    this.#editor.save.markDirty();
  }

  // The list of projects

  async loadAllProjects(): Promise<void> {
    if (!this.#isInitialized) this.#setLoading(true);
    try {
      await this.ensureStorageMigrations();
      this.#savedProjects = await this.#readProjects();
    } catch (error) {
      this.#services.showError({ title: '프로젝트 목록을 읽지 못했어요', error });
    }
    this.#isInitialized = true;
    this.#setLoading(false);
  }

  getSavedProjects(): readonly ProjectMetadata[] {
    return this.#savedProjects;
  }

  getFilteredAndSortedProjects(input: {
    searchQuery: string;
    sortOption: ProjectSortOption;
  }): ProjectMetadata[] {
    return filterAndSortProjects({ projects: this.#savedProjects, ...input });
  }

  /** Whether the list of projects has been read. */
  getIsInitialized(): boolean {
    return this.#isInitialized;
  }

  /** Puts a project's newest name, times and picture into the list. */
  updateMetadata({ metadata }: Project): void {
    const isListed = this.#savedProjects.some(({ id }) => id === metadata.id);
    this.#savedProjects = isListed
      ? this.#savedProjects.map((one) => (one.id === metadata.id ? metadata : one))
      : [metadata, ...this.#savedProjects];
    this.notify();
  }

  async renameProject({ id, name }: { id: string; name: string }): Promise<void> {
    // Like any edit: its page may be taken away before it is stored.
    if (this.#active?.metadata.id === id) return this.#changeActive({ name });
    const { storage, showError } = this.#services;
    const rename = async () => {
      const stored = await storage.loadProject({ id });
      if (!stored) return showError({ title: '프로젝트를 찾을 수 없어요' });
      const project = withMetadata(stored.project, { name, updatedAt: new Date() });
      await storage.saveProject({ project });
      this.updateMetadata(project);
    };
    try {
      await this.#inOrder(() => storage.changeUnclaimed(id, rename));
    } catch (error) {
      showError({ title: '프로젝트 이름을 바꾸지 못했어요', error });
    }
  }

  /** Deletes each project by itself: one that fails stays whole and listed. */
  async deleteProjects({ ids }: { ids: readonly string[] }): Promise<void> {
    const { storage, showError } = this.#services;
    const results = await Promise.allSettled(
      distinct(ids).map(async (id) => {
        await this.#inOrder(async () => {
          await storage.changeUnclaimed(id, () => storage.deleteProject({ id }));
          this.#savedProjects = this.#savedProjects.filter((one) => one.id !== id);
          if (this.#active?.metadata.id === id) this.closeProject();
          this.notify();
        });
        await storage.deleteProjectMedia({ projectId: id });
      }),
    );
    const failure = results.find((result) => result.status === 'rejected');
    if (failure) showError({ title: '프로젝트를 다 지우지 못했어요', error: failure.reason });
  }

  /** Gives the ids of the copies. */
  async duplicateProjects({ ids }: { ids: readonly string[] }): Promise<string[]> {
    const { storage, showError } = this.#services;
    try {
      // A project that has just been left may still be on its way into storage.
      if (this.#active && ids.includes(this.#active.metadata.id)) await this.#editor.save.flush();
      const found = await Promise.all(
        distinct(ids).map(async (id) => ({ id, stored: await this.#readProject(id) })),
      );
      const missing = found.filter(({ stored }) => !stored).map(({ id }) => id);
      if (missing.length) {
        showError(missing.length > 1 ? SOME_NOT_FOUND : { title: 'Project not found' });
        throw new Error(`Projects not found: ${missing.join(', ')}`);
      }
      const copies = await copyProjects({
        storage,
        sources: found.flatMap(({ stored }) => stored?.project ?? []),
        projects: this.#savedProjects,
      });
      for (const copy of copies) this.updateMetadata(copy);
      return copies.map(({ metadata }) => metadata.id);
    } catch (error) {
      showError({ title: '프로젝트를 복제하지 못했어요', error });
      throw error;
    }
  }

  // Export

  export(input: { options: ExportOptions; scene?: FilmScene }): Promise<ExportResult> {
    const { renderer } = this.#editor;
    return this.#exportRun.start((controls) => renderer.exportProject({ ...input, ...controls }));
  }

  cancelExport(): void {
    this.#exportRun.cancel();
  }

  clearExportState(): void {
    this.#exportRun.clear();
  }

  getExportState(): ExportState {
    return this.#exportRun.state;
  }

  // Pictures of the timeline

  /** Says whether there was a picture to take. */
  async updateThumbnailFromTimeline(): Promise<boolean> {
    const id = this.#active?.metadata.id;
    const thumbnail = await this.#thumbnail.render();
    if (!thumbnail || !this.#active || this.#active.metadata.id !== id) return false;
    this.updateThumbnail({ thumbnail });
    return true;
  }

  updateThumbnail({ thumbnail }: { thumbnail: string }): void {
    this.#changeActive({ thumbnail });
  }

  #changeActive(changes: Partial<ProjectMetadata>): void {
    if (!this.#active) return;
    const project = withMetadata(this.#active, { ...changes, updatedAt: new Date() });
    this.setActiveProject({ project });
    this.updateMetadata(project);
    this.#editor.save.markDirty();
  }

  /** As the writes under way leave it: a project opened with its old name would later be stored with it. */
  async #readProject(id: string): Promise<{ project: Project } | null> {
    const writes = this.#writes;
    await writes;
    const stored = await this.#services.storage.loadProject({ id });
    return writes === this.#writes ? stored : this.#readProject(id);
  }

  /** Whatever is stored or deleted during the read may be missing in it: then it is read again. */
  async #readProjects(): Promise<readonly ProjectMetadata[]> {
    const before = this.#savedProjects;
    const projects = await this.#services.storage.loadAllProjectsMetadata();
    return before === this.#savedProjects ? projects : this.#readProjects();
  }

  /** Before another project takes its place. */
  async #storeOpenProject(): Promise<boolean> {
    const { save } = this.#editor;
    return !save.getIsDirty() || save.flush();
  }

  /** Changes that can't be stored are not given up: who comes back finds them, and other projects have to wait. */
  #keepOpen({ wanted }: { wanted?: string } = {}): void {
    if (this.#active?.metadata.id !== wanted)
      throw new Error('열려 있는 프로젝트를 저장하지 못해서 다른 프로젝트를 열지 않았어요');
    this.#isLeft = false;
  }

  #open(project: Project): void {
    together(() => {
      this.#close();
      this.setActiveProject({ project });
      this.#editor.scenes.initializeScenes(project);
    });
  }

  #close(): void {
    const closed = this.#active;
    const { command, selection, save, media, scenes } = this.#editor;
    together(() => {
      this.#active = null;
      this.#isLeft = false;
      this.notify();
      command.clear();
      selection.clearSelection();
      save.forget();
      media.clearAllAssets();
      scenes.clearScenes();
    });
    if (closed) void this.#tidyMedia(closed);
  }

  async #loadMedia(project: Project): Promise<void> {
    // This also waits for what an earlier opening of the project still has to write.
    await this.#tidyMedia(project);
    await this.#editor.media.loadProjectMedia({ projectId: project.metadata.id });
  }

  /** Removed media kept its bytes for an undo that can't come any more. */
  async #tidyMedia({ metadata }: Project): Promise<void> {
    try {
      await this.#services.storage.deleteForgottenMedia({ projectId: metadata.id });
    } catch (error) {
      console.error('Removed media could not be deleted', error);
    }
  }

  #endLoad(): void {
    if (!this.#isLoadingProject) return;
    this.#isLoadingProject = false;
    this.#setLoading(false);
  }

  #setLoading(isLoading: boolean): void {
    this.#isLoading = isLoading;
    this.notify();
  }

  #inOrder<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = this.#writes.then(task);
    this.#writes = result.catch(() => {});
    return result;
  }
}

const withMetadata = (project: Project, changes: Partial<ProjectMetadata>): Project => ({
  ...project,
  metadata: { ...project.metadata, ...changes },
});
