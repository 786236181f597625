// Whether the settings are open, and on which section.
import { SETTINGS_SECTIONS, type SettingsSection } from '../../lib/catalogue/settingsSections.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export const useSettingsPanel = createWindowStore<{ open: boolean; section: SettingsSection }>(() => ({
  open: false,
  section: 'appearance',
}))

/** Without a known section the one that was shown last. */
export function showSettings(tab?: unknown) {
  const section = SETTINGS_SECTIONS.find(({ id }) => id === tab)?.id
  useSettingsPanel.setState(section ? { open: true, section } : { open: true })
}
export const closeSettings = () => useSettingsPanel.setState({ open: false })
export const showSection = (section: SettingsSection) => useSettingsPanel.setState({ section })
