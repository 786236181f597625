// Help from AI and from photo services.
import { READ_ONLY_REASON } from '../../editorKit/index.ts'
import type { DesignAddition } from '../editor/additions.ts'
import { pictureAtHand, removeBackground } from './actions.ts'
import { IdeasPane } from './IdeasPane.tsx'
import { StockPanel } from './StockPanel.tsx'
import { VariationsDialog } from './VariationsDialog.tsx'

export const addition: DesignAddition = {
  panels: [{ id: 'stock', title: 'Stock photos', icon: 'photo_library', width: 420, Body: StockPanel }],
  panes: [{ id: 'generate', title: 'AI design', icon: 'auto_awesome', inRail: true, Body: IdeasPane }],
  dialogs: { variations: VariationsDialog },
  commands: (session) => {
    const writable = () => (session.readOnly ? READ_ONLY_REASON : undefined)
    const noPicture = () => writable() ?? (pictureAtHand(session) ? undefined : 'Select an image first.')
    return [
      {
        ...{ id: 'ds-stock', label: 'Stock photos…', group: 'Insert', icon: 'photo_library', keywords: 'insert picture free image' },
        ...{ enabled: () => !writable(), reason: writable },
        run: () => session.state.panels.includes('stock') || session.togglePanel('stock'),
      },
      {
        ...{ id: 'ds-remove-bg', label: 'Remove background', group: 'Image', icon: 'auto_awesome', keywords: 'cut out transparent' },
        ...{ enabled: () => !noPicture(), reason: noPicture },
        run: () => removeBackground(session),
      },
    ]
  },
  menus: { insert: ['stock'], tools: ['remove-bg'] },
}
