import { toast } from 'sonner';

/** Shows an element alone on the screen, and the page again. */
export function useFullscreen(element: HTMLElement | null): { toggleFullscreen: () => void } {
  const enter = async () => {
    try {
      await element?.requestFullscreen();
    } catch (error) {
      const isForbidden = error instanceof TypeError;
      toast.error('전체 화면으로 못 갔어요', {
        description: isForbidden
          ? '이 창에서는 전체 화면이 막혀 있어요. 브라우저 전체 화면(F11)을 써 주세요.'
          : undefined,
      });
    }
  };
  return {
    toggleFullscreen: () => {
      // The screen may have been left with the browser's own key.
      if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
      else void enter();
    },
  };
}
