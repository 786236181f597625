// A web address that is typed or pasted into the palette can be opened beside the work, or put on the desk.
import { readTypedAddress } from '../../../../shared/webAddress/addressIntents.ts'
import { closeCommandPalette, type PaletteRow } from '../../lib/services/commandPalette.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { addWidgetToActiveDesk } from './commands.ts'

export function addressRows(typed: string, hasDesk: boolean): PaletteRow[] {
  const address = readTypedAddress(typed.trim())
  if (!address) return []
  const host = new URL(address).host.replace(/^www\./, '')
  const open: PaletteRow = {
    id: 'web:open',
    label: `Open ${host}`,
    hint: 'In the web panel',
    icon: 'public',
    tone: 'sky',
    run: () => {
      closeCommandPalette()
      useWebPanel.getState().openWeb(address, { expanded: true })
    },
  }
  const place: PaletteRow = {
    id: 'web:place',
    label: `Put ${host} on the desk`,
    hint: 'As a website that stays there',
    icon: 'desk',
    tone: 'sky',
    run: () => {
      closeCommandPalette()
      return addWidgetToActiveDesk('webview', address)
    },
  }
  return hasDesk ? [open, place] : [open]
}
