// Buttons that do things on this computer.
import { topPageOf } from '../../../../shared/tapBoard/deck.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'
import { buildTapBoardDeckMenu } from '../kit/menus.ts'
import {
  askPermission,
  copyDeckJson,
  exportDeck,
  importDeck,
  parseBoardContent,
  resetDeck,
  setEditing,
  toggleScope,
  useBoards,
} from './board.ts'
import { PadGrid } from './PadGrid.tsx'
import { SlotTile } from './SlotTile.tsx'

const BoardPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { taskDeck, scope } = parseBoardContent(widget.content)
  const page = taskDeck.pages[topPageOf(taskDeck)]
  if (scope === 'universal' || !Object.keys(page?.buttons ?? {}).length)
    return <GlyphContent widget={widget} label="Buttons that do things" />
  return <PadGrid>{(slot) => <SlotTile key={slot} slot={slot} button={page?.buttons[slot] ?? null} isStill />}</PadGrid>
}

const menuRows: WidgetKindBody['menuRows'] = (widget) => {
  const { id } = widget
  const editing = useBoards.getState().editing[id] === true
  return [
    ...buildTapBoardDeckMenu(
      { editing },
      {
        toggleEditing: () => setEditing(id, !editing),
        copyJson: () => copyDeckJson(widget),
        exportFile: () => exportDeck(widget),
        importFile: () => importDeck(widget),
        askPermission: () => askPermission(id),
        reset: () => resetDeck(widget),
      },
    ),
    {
      label: 'Same buttons on every desk',
      icon: 'sync',
      checked: parseBoardContent(widget.content).scope === 'universal',
      onClick: () => toggleScope(widget),
    },
  ]
}

export const kinds: WidgetKindBody[] = [
  { kind: 'streamdeck', load: () => import('./TapBoardWidget.tsx'), preview: BoardPreview, menuRows, hasOwnAi: true },
]
