import type { deskPopups } from '../../bridge/families/deskPopups.ts'
import { closePopup, listPopups, popupMode, popupToBrowser, raisePopup } from '../window/popups.start.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Partial<Handlers<typeof deskPopups>> = {
  list: listPopups,
  focus: (id) => raisePopup(String(id)),
  close: (id) => closePopup(String(id)),
  getMode: popupMode,
  setNativeMode: popupMode,
  openExternal: (id) => popupToBrowser(String(id)),
}
