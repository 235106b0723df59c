import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import type { ElementParams } from '../params/types.ts';
import { drawMeasuredTextLayout, strokeMeasuredTextLayout } from './draw.ts';
import { isTextFontReady, loadFonts, loadFullFont, loadTextFont, pickerFontNames } from './fonts.ts';
import { buildTextLayoutParamsFromElement } from './layout.ts';
import { getTextMeasurementContext, measureTextElement, measureTextLayout } from './measure.ts';
import { resolveTemplateParams, TEXT_TEMPLATES } from './templates.ts';

const measure = (params: ElementParams, canvasHeight = 1080) =>
  measureTextElement({
    element: { params: { fontFamily: 'Arial', ...params } },
    canvasHeight,
    localTime: 0,
    ctx: getTextMeasurementContext(),
  });

describe('a text', () => {
  it('grows with the canvas, but not its spacing and padding', () => {
    const params = { content: 'a\nbb', letterSpacing: 3, 'background.enabled': true };
    const [small, large] = [measure(params), measure(params, 2160)];
    expect(small).toMatchObject({ scaledFontSize: 180, lineHeightPx: 216, letterSpacing: 3 });
    expect(large).toMatchObject({ scaledFontSize: 360, letterSpacing: 3 });
    expect(small.block.height).toBe(432);
    expect(small.visualRect.height).toBe(432 + 2 * 42);
    expect(large.visualRect.height).toBe(864 + 2 * 42);
  });

  it('stands at its anchor as it is aligned, and has a line even when empty', () => {
    const right = measure({ content: 'right', textAlign: 'right' });
    expect(right.visualRect.left).toBe(-right.block.maxWidth);
    expect(measure({ content: '' }).visualRect).toEqual({ left: -0, top: -108, width: 0, height: 216 });
  });

  it('takes its defaults for values of the wrong type', () => {
    const text = buildTextLayoutParamsFromElement({
      element: { params: { fontSize: '20', textAlign: 'top' } },
    });
    expect(text).toMatchObject({
      fontSize: 15,
      textAlign: 'center',
      fontFamily: 'Arial',
      content: '기본 텍스트',
    });
  });

  it('is painted from back to front', () => {
    const params = {
      content: 'I',
      fontSize: 10,
      fontWeight: 'bold',
      textDecoration: 'underline',
      'background.enabled': true,
      'background.cornerRadius': 150,
      'stroke.enabled': true,
      'stroke.width': 10,
    };
    const layout = measure(params, 900);
    const context = new OffscreenCanvas(200, 200).getContext('2d');
    if (!context) throw new Error('no context');
    context.translate(100, 100);
    drawMeasuredTextLayout({
      ctx: context,
      layout,
      textColor: '#ff0000',
      background: layout.resolvedBackground,
      backgroundColor: '#0000ff',
      decor: { ...layout.resolvedDecor, stroke: { color: '#00ff00', widthPx: 8 } },
    });
    const at = (x: number, y: number) => [...context.getImageData(100 + x, 100 + y, 1, 1).data].join();
    const [line] = layout.lineMetrics;
    const stem = ((line?.actualBoundingBoxLeft ?? 0) + (line?.actualBoundingBoxRight ?? 0)) / 2;
    expect(at(0, 0)).toBe('255,0,0,255');
    expect(at(Math.ceil(stem) + 3, 0)).toBe('0,255,0,255');
    expect(at(Math.ceil(stem) + 11, 0)).toBe('0,0,255,255');
    const { left, top } = layout.visualRect;
    expect(at(Math.ceil(left) + 1, Math.ceil(top) + 1)).toBe('0,0,0,0');
  });
});

describe('fonts', () => {
  const korean = (content: string, fontFamily = 'Pretendard') =>
    buildTextLayoutParamsFromElement({ element: { params: { fontFamily, content } } });

  beforeAll(async () => {
    await loadFonts({ families: ['Arial', 'Pretendard'] });
  });
  afterEach(() => {
    vi.restoreAllMocks();
    vi.unstubAllEnvs();
  });

  it.each(pickerFontNames())('brings %s along, with the characters that a text needs', async (family) => {
    expect(await loadFullFont({ family })).toBe(true);
    const text = korean('처음 보는 뷁 글자', family);
    expect(isTextFontReady({ text })).toBe(false);
    await loadTextFont({ text });
    expect(isTextFontReady({ text })).toBe(true);
    const width = (fontFamily: string) => measure({ ...text, fontFamily }).block.maxWidth;
    expect(width(family)).not.toBe(width('Arial'));
  });

  it.each([
    ['normal', 'Pretendard'],
    ['bold', 'Pretendard'],
    ['normal', 'Noto Sans KR'],
    ['bold', 'Noto Sans KR'],
  ] as const)(
    'outlines %s Korean letters of %s along their edges only, not where their strokes meet',
    async (fontWeight, family) => {
      const text = { ...korean('행복한 여행 가는 날', family), fontWeight, fontSize: 20 };
      await loadTextFont({ text });
      const layout = measureTextLayout({ text, canvasHeight: 900, ctx: getTextMeasurementContext() });
      const draw = (paint: (context: OffscreenCanvasRenderingContext2D) => void) => {
        const canvas = new OffscreenCanvas(2000, 300);
        const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
        context.translate(1000, 150);
        paint(context);
        context.resetTransform();
        return { canvas, context };
      };
      const letters = draw((ctx) => drawMeasuredTextLayout({ ctx, layout, textColor: '#ffffff' }));
      const outline = draw((ctx) =>
        strokeMeasuredTextLayout({ ctx, layout, strokeColor: '#ff0000', strokeWidth: 2 }),
      );
      // What is left lies deeper than 4 pixels within the letters.
      outline.context.globalCompositeOperation = 'destination-in';
      for (const [x, y] of [
        [4, 0],
        [-4, 0],
        [0, 4],
        [0, -4],
        [3, 3],
        [-3, 3],
        [3, -3],
        [-3, -3],
      ] as const) {
        outline.context.drawImage(letters.canvas, x, y);
      }
      const { data } = outline.context.getImageData(0, 0, 2000, 300);
      expect(data.filter((value, index) => index % 4 === 3 && value > 100)).toHaveLength(0);
    },
  );

  it.each(
    TEXT_TEMPLATES.flatMap((template) =>
      [
        { width: 1920, height: 1080 },
        { width: 1080, height: 1920 },
        { width: 4000, height: 1000 },
      ].map((canvasSize) => [template.name, canvasSize, template] as const),
    ),
  )('%s can be read whole on %j', async (_, canvasSize, template) => {
    const params = resolveTemplateParams({ template, canvasSize });
    await loadTextFont({ text: buildTextLayoutParamsFromElement({ element: { params } }) });
    const { visualRect, block } = measure(params, canvasSize.height);
    expect(visualRect.width).toBeLessThan(canvasSize.width);
    expect(params.fontSize).toBeLessThanOrEqual(Number(template.params.fontSize));
    const bottom = Number(params['transform.positionY']) + block.height / 2;
    expect(bottom).toBeLessThanOrEqual(canvasSize.height / 2);
    // A roll starts with the text's middle this far below the canvas's: little of it shows already.
    expect(0.7 * canvasSize.height + visualRect.top).toBeGreaterThan(0.4 * canvasSize.height);
  });

  it('asks the service for other families, once, and gives up on one that fails or does not answer', async () => {
    vi.stubEnv('TAVO_PUBLIC_FONT_SERVICE', `${location.origin}/no-fonts/`);
    const load = vi.spyOn(document.fonts, 'load').mockRejectedValue(new Error('404'));
    const family = 'Black & Wide';
    expect([await loadFullFont({ family }), await loadFullFont({ family })]).toEqual([false, false]);
    const links = [...document.querySelectorAll('link')].map(({ href }) => href);
    expect(links.filter((href) => href.includes('Wide'))).toEqual([
      `${location.origin}/no-fonts/css2?family=Black+%26+Wide:wght@400;700&display=swap`,
    ]);
    load.mockReturnValue(new Promise(() => {}));
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const waiting = loadFonts({ families: [family] });
    await vi.advanceTimersByTimeAsync(5000);
    await waiting;
    vi.useRealTimers();
    load.mockResolvedValue([]);
    expect(await loadFullFont({ family })).toBe(true);
  });

  it('offers the family in use beside the recommended ones', () => {
    expect(pickerFontNames({ current: 'Pretendard' })).toHaveLength(5);
    expect(pickerFontNames({ current: 'Georgia' }).at(-1)).toBe('Georgia');
  });
});
