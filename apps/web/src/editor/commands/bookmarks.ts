import type { Scene } from '../../model/project/types.ts';
import type { FrameRate, MediaTime } from '../../model/time/types.ts';
import {
  getFrameTime,
  moveBookmarkInArray,
  removeBookmarkFromArray,
  toggleBookmarkInArray,
  updateBookmarkInArray,
} from '../../model/timeline/bookmarks.ts';
import type { Bookmark } from '../../model/timeline/types.ts';
import { Command, type CommandResult } from '../command.ts';
import type { Editor } from '../editor.ts';

type Bookmarks = Scene['bookmarks'];

/** An edit of the open scene's markers. Each marker is addressed by the frame it stands on. */
abstract class BookmarksCommand<Input> extends Command<Input> {
  protected abstract edit(bookmarks: Bookmarks, fps: FrameRate): Bookmarks;

  execute({ scenes, project }: Editor): CommandResult {
    const scene = scenes.getActiveSceneOrNull();
    const fps = project.getActiveOrNull()?.settings.fps;
    if (scene && fps) scenes.updateActiveScene({ bookmarks: this.edit(scene.bookmarks, fps) });
    return {};
  }
}

export class ToggleBookmarkCommand extends BookmarksCommand<MediaTime> {
  protected edit(bookmarks: Bookmarks, fps: FrameRate): Bookmarks {
    return toggleBookmarkInArray({ bookmarks, fps, frameTime: getFrameTime({ time: this.input, fps }) });
  }
}

/** Marks frames that have no marker yet, however many. */
export class AddBookmarksCommand extends BookmarksCommand<readonly MediaTime[]> {
  protected edit(bookmarks: Bookmarks): Bookmarks {
    return [...bookmarks, ...this.input.map((time) => ({ time }))].sort((a, b) => a.time - b.time);
  }
}

export class RemoveBookmarkCommand extends BookmarksCommand<MediaTime> {
  protected edit(bookmarks: Bookmarks, fps: FrameRate): Bookmarks {
    return removeBookmarkFromArray({ bookmarks, fps, frameTime: getFrameTime({ time: this.input, fps }) });
  }
}

/** A field given as undefined is cleared. */
export type BookmarkUpdates = Partial<Omit<Bookmark, 'time'>>;

export class UpdateBookmarkCommand extends BookmarksCommand<{ time: MediaTime; updates: BookmarkUpdates }> {
  protected edit(bookmarks: Bookmarks, fps: FrameRate): Bookmarks {
    const { time, updates } = this.input;
    return updateBookmarkInArray({ bookmarks, fps, frameTime: getFrameTime({ time, fps }), updates });
  }
}

export class MoveBookmarkCommand extends BookmarksCommand<{ fromTime: MediaTime; toTime: MediaTime }> {
  protected edit(bookmarks: Bookmarks, fps: FrameRate): Bookmarks {
    const fromTime = getFrameTime({ time: this.input.fromTime, fps });
    const toTime = getFrameTime({ time: this.input.toTime, fps });
    return moveBookmarkInArray({ bookmarks, fps, fromTime, toTime });
  }
}
