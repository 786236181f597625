// The sections of the settings, in the order in which they stand.

export const SETTINGS_SECTIONS = [
  { id: 'appearance', label: 'Appearance', icon: 'palette' },
  { id: 'account', label: 'Account', icon: 'person' },
  { id: 'organisation', label: 'Organisation', icon: 'apartment' },
  { id: 'ai', label: 'AI', icon: 'auto_awesome' },
  { id: 'templates', label: 'Templates', icon: 'dashboard_customize' },
  { id: 'data', label: 'Data', icon: 'cloud_sync' },
  { id: 'advanced', label: 'Advanced', icon: 'tune' },
] as const
export type SettingsSection = (typeof SETTINGS_SECTIONS)[number]['id']

/** Opens the settings, from any screen: on a section, or where they were left. */
export const openSettings = (tab?: SettingsSection) => window.dispatchEvent(new CustomEvent('zv:open-settings', { detail: { tab } }))
