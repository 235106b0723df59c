import { inputPoint, linkPath, outputPoint } from '../../rules/geometry.ts';
import { deriveLinks, slotOf } from '../../rules/links.ts';
import { shownSlots } from '../../rules/models.ts';
import { type CanvasNode, colorOf, type Slot } from '../../rules/nodes.ts';
import { useCanvas } from '../../state/store.ts';
import { DrawnLink, LinkCurve, LinkMenu } from './links.tsx';
import { NodeCard } from './node-card.tsx';

/** Cards and curves take plain values, so that moving a card draws that card and its links alone. */
export function Graph({ dropTarget }: { dropTarget: string | undefined }) {
  const nodes = useCanvas((state) => state.nodes);
  const models = useCanvas((state) => state.models);
  const advancedOff = useCanvas((state) => state.advancedOff);
  const menu = useCanvas((state) => state.linkMenu);

  const byId = new Map(nodes.map((node) => [node.id, node]));
  const links = deriveLinks(nodes).map(({ from, to }) => {
    const [source, target] = [byId.get(from), byId.get(to)] as [CanvasNode, CanvasNode];
    const slot = slotOf(target, from);
    const row = shownSlots(target, models, advancedOff).indexOf(slot as Slot);
    const open = menu?.from === from && menu.to === to;
    return { from, to, source, target, start: outputPoint(source), end: inputPoint(target, row), open };
  });
  const opened = links.find(({ open }) => open);

  return (
    <>
      <svg className="board-links" aria-hidden="true">
        {links.map(({ from, to, source, start, end, open }) => (
          <LinkCurve
            key={`${from} ${to}`}
            from={from}
            to={to}
            path={linkPath(start, end)}
            color={colorOf(source.type)}
            open={open}
          />
        ))}
      </svg>
      {nodes.map((node) => (
        <NodeCard
          key={node.id}
          node={node}
          hasInput={links.some(({ to }) => to === node.id)}
          hasOutput={links.some(({ from }) => from === node.id)}
          isDropTarget={dropTarget === node.id}
        />
      ))}
      <DrawnLink />
      {opened && (
        <LinkMenu
          from={opened.from}
          target={opened.target}
          at={{ x: (opened.start.x + opened.end.x) / 2, y: (opened.start.y + opened.end.y) / 2 }}
        />
      )}
    </>
  );
}
