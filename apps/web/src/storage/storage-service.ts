/** Everything that survives a reload: projects, their media, and saved sounds, all in the browser profile. */
import { deleteForgottenMedia, forgetMediaAsset, recallMediaAsset } from './forgotten-media.ts';
import { OPFSAdapter } from './opfs.ts';
import { changeUnclaimed } from './project-claim.ts';
import {
  evaluateStorageCapacity,
  isStorageQuotaExceededError,
  readStorageQuotaStatus,
  type StorageCapacityCheck,
} from './quota.ts';
import {
  clearSavedSounds,
  isSoundSaved,
  loadSavedSounds,
  removeSavedSound,
  saveSoundEffect,
} from './saved-sounds.ts';
import {
  deleteMediaAsset,
  deleteProjectMedia,
  getProjectMediaAdapters,
  loadAllMediaAssets,
  loadMediaAsset,
  saveMediaAsset,
} from './stored-media.ts';
import {
  countProjects,
  deleteAllProjects,
  deleteProject,
  ensureMigrations,
  loadAllProjects,
  loadAllProjectsMetadata,
  loadProject,
  openLastSave,
  saveProject,
  stripAudioBuffers,
} from './stored-projects.ts';

const isIndexedDBSupported = (): boolean => 'indexedDB' in globalThis;

async function canStoreFile({ size }: { size: number }): Promise<StorageCapacityCheck> {
  return evaluateStorageCapacity({ requiredBytes: size, quotaStatus: await readStorageQuotaStatus() });
}

const getStorageInfo = async () => ({
  projects: await countProjects(),
  isOPFSSupported: OPFSAdapter.isSupported(),
  isIndexedDBSupported: isIndexedDBSupported(),
});

const getProjectStorageInfo = async ({ projectId }: { projectId: string }) => ({
  mediaItems: (await getProjectMediaAdapters({ projectId }).mediaMetadataAdapter.list()).length,
});

export const storageService = {
  ensureMigrations,
  saveProject,
  openLastSave,
  loadProject,
  loadAllProjects,
  loadAllProjectsMetadata,
  deleteProject,
  changeUnclaimed,
  clearAllData: deleteAllProjects,
  stripAudioBuffers,

  getProjectMediaAdapters,
  canStoreFile,
  isQuotaExceededError: isStorageQuotaExceededError,
  saveMediaAsset,
  loadMediaAsset,
  loadAllMediaAssets,
  deleteMediaAsset,
  deleteProjectMedia,

  // Removing an asset that an undo can bring back.
  forgetMediaAsset,
  recallMediaAsset,
  deleteForgottenMedia,

  loadSavedSounds,
  saveSoundEffect,
  removeSavedSound,
  isSoundSaved,
  clearSavedSounds,

  getStorageInfo,
  getProjectStorageInfo,
  isOPFSSupported: OPFSAdapter.isSupported,
  isIndexedDBSupported,
  isFullySupported: () => OPFSAdapter.isSupported() && isIndexedDBSupported(),
};
