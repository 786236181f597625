// Windows that guest pages opened on a desk.
import { boolean, call, event, object, type Page, string } from '../family.ts'

export interface PopupMode {
  /** Pop-ups open as windows of their own. */
  native: boolean
  forcedByEnv: boolean
  /** This browser can show them as cards only. */
  cardsOnly: boolean
}

export const deskPopups = {
  list: call(null, { channel: 'deskPopup:list' }),
  setBounds: call([string, object], { channel: 'deskPopup:setBounds' }),
  focus: call([string], { channel: 'deskPopup:focus' }),
  close: call([string], { channel: 'deskPopup:close' }),
  openExternal: call([string], { channel: 'deskPopup:openExternal' }),
  getMode: call<() => PopupMode>(null, { channel: 'deskPopup:getMode' }),
  setNativeMode: call<(native: boolean) => PopupMode>([boolean], { channel: 'deskPopup:setNativeMode' }),
  onOpened: event('deskPopup:opened'),
  onUpdated: event('deskPopup:updated'),
  onClosed: event('deskPopup:closed'),
}

declare module '../api.ts' {
  interface Api {
    readonly deskPopups: Page<typeof deskPopups>
  }
}
