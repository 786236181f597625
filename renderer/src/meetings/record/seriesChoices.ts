// What happens by itself after each meeting of a series.
import type { SeriesPrefs } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import { showNotice } from '../../lib/notice/notices.ts'

export async function seriesChoices(seriesId: string | null): Promise<ContextMenuItem[]> {
  const prefs = seriesId && (await api.meetings.getSeriesPrefs(seriesId).catch(() => null))
  if (!seriesId || !prefs) return []
  const choice = (key: 'briefs' | 'shareBriefs', label: string, icon: string): ContextMenuItem => ({
    label,
    icon,
    checked: prefs[key],
    onClick: () =>
      api.meetings.setSeriesPrefs(seriesId, { [key]: !prefs[key] } as Partial<SeriesPrefs>).catch((fault: unknown) => {
        console.error('[meetings] the choices of a series could not be changed:', fault)
        showNotice({ text: 'This could not be changed.', icon: 'error' }, 8000)
      }),
  })
  return [
    { separator: true },
    choice('briefs', 'Put the brief of this series in Focus', 'notifications'),
    choice('shareBriefs', 'Send the brief of this series to its attendees', 'send'),
  ]
}
