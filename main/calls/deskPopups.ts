import type { deskPopups } from '../../bridge/families/deskPopups.ts'
import { closePopup, listPopups, popupMode, popupToBrowser, raisePopup } from '../window/popups.start.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof deskPopups> = {
  list: listPopups,
  // The page lies inside its card and moves with it: only whether it is still open is to be told.
  setBounds: (id) => listPopups().some((popup) => popup.id === id),
  focus: (id) => raisePopup(String(id)),
  close: (id) => closePopup(String(id)),
  getMode: popupMode,
  setNativeMode: popupMode,
  openExternal: (id) => popupToBrowser(String(id)),
}
