import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { closeSettings, showSettings, useSettingsPanel } from './panelStore.ts'

/** Listens from the start: the panel itself loads on first use, and would miss the event that asks for it. */
export function openSettingsOnRequest(): () => void {
  const onRequest = (event: Event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail : null
    showSettings(isObject(detail) ? detail.tab : undefined)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const held = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
    if (!held || event.altKey || event.shiftKey || event.defaultPrevented || event.key !== ',') return
    event.preventDefault()
    if (useSettingsPanel.getState().open) closeSettings()
    else openSettings()
  }
  addEventListener('zv:open-settings', onRequest)
  addEventListener('keydown', onKeyDown)
  return () => {
    removeEventListener('zv:open-settings', onRequest)
    removeEventListener('keydown', onKeyDown)
  }
}
