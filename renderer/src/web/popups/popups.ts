// The pop-ups of sites that are open, the top one last.
import { create } from 'zustand'
import { api } from '../../lib/api/index.ts'

export interface DeskPopup {
  id: string
  guest: number
  url: string
  title: string
  preferredWidth: number
  preferredHeight: number
}
export const useDeskPopups = create<{ popups: DeskPopup[] }>(() => ({ popups: [] }))
const change = (make: (popups: DeskPopup[]) => DeskPopup[]) => useDeskPopups.setState(({ popups }) => ({ popups: make(popups) }))

api.deskPopups.onOpened((info) => change((all) => [...all.filter(({ id }) => id !== (info as DeskPopup).id), info as DeskPopup]))
api.deskPopups.onUpdated((info) =>
  change((all) => all.map((one) => (one.id === (info as DeskPopup).id ? { ...one, ...(info as DeskPopup) } : one))),
)
api.deskPopups.onClosed((info) => change((all) => all.filter(({ id }) => id !== (info as DeskPopup).id)))

export function closePopup(id: string) {
  change((all) => all.filter((one) => one.id !== id))
  void api.deskPopups.close(id)
}
export function raisePopup(id: string) {
  change((all) => [...all.filter((one) => one.id !== id), ...all.filter((one) => one.id === id)])
  void api.deskPopups.focus(id)
}

const [STEP, MARGIN, HEADER] = [28, 48, 44]
export function deskPopupCardBounds(area: { width: number; height: number }, preferred: { width: number; height: number }, index: number) {
  const step = (Math.max(0, Math.floor(index)) % 6) * STEP
  const most = { width: Math.max(240, area.width - 2 * MARGIN - step), height: Math.max(200, area.height - 2 * MARGIN - step) }
  const known = (value: number, other: number) => (Number.isFinite(value) && value > 0 ? value : other)
  const width = Math.round(Math.min(known(preferred.width, 520), most.width))
  const height = Math.round(Math.min(known(preferred.height, 720) + HEADER, most.height))
  const place = (total: number, size: number) => Math.round(Math.max(0, Math.min(total - size, Math.max(0, (total - size) / 2) + step)))
  return { left: place(area.width, width), top: place(area.height, height), width, height }
}
