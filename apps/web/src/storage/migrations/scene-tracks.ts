import { generateUUID } from '../../lib/uuid.ts';
import { isRecord, type StoredRecord, without } from './record.ts';

/** A list of tracks as the record {overlay, main, audio}; a list without a film track gets an empty main track. */
export function sortIntoSceneTracks(list: readonly unknown[]): StoredRecord {
  const tracks = list.filter(isRecord);
  const films = tracks.filter(({ type }) => type === 'video');
  const main = films.find(({ isMain }) => isMain === true) ?? films[0];
  const plain = (track: StoredRecord) => without(track, 'isMain');
  return {
    overlay: tracks.filter((track) => track !== main && track.type !== 'audio').map(plain),
    main: main ? plain(main) : buildMainTrack(),
    audio: tracks.filter(({ type }) => type === 'audio').map(plain),
  };
}

const buildMainTrack = (): StoredRecord => ({
  id: generateUUID(),
  name: 'Main',
  type: 'video',
  elements: [],
  muted: false,
  hidden: false,
});
