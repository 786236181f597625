// Which of the addresses that a site shows count as a visit. A page that reloads itself or is come back to at once does not.

export interface AdmissionSettings {
  /** Surfaces and addresses that are remembered. */
  trackedWidgets: number
  recentUrls: number
  /** How long the address that is shown, and one that was shown before, stay the same visit. */
  stationaryMs: number
  revisitMs: number
}
export interface HistoryAdmission {
  admit(visit: { widgetId: string; url: string }, now: number): boolean
  forget(widgetId: string): void
  reset(): void
}

export function createHistoryAdmission({ trackedWidgets, recentUrls, stationaryMs, revisitMs }: AdmissionSettings): HistoryAdmission {
  const surfaces = new Map<string, { current: string; seen: Map<string, number> }>()
  /** To the end of the map, and the oldest out of it. */
  function renew<V>(map: Map<string, V>, key: string, value: V, most: number) {
    map.delete(key)
    map.set(key, value)
    const [oldest] = map.keys()
    if (map.size > most && oldest !== undefined) map.delete(oldest)
  }
  return {
    admit({ widgetId, url }, now) {
      if (!widgetId || !url) return true
      const surface = surfaces.get(widgetId) ?? { current: '', seen: new Map<string, number>() }
      const at = surface.seen.get(url)
      const quiet = surface.current === url ? stationaryMs : revisitMs
      if (at !== undefined && at <= now && now - at < quiet) return false
      renew(surface.seen, url, now, recentUrls)
      surface.current = url
      renew(surfaces, widgetId, surface, trackedWidgets)
      return true
    },
    forget: (widgetId) => void surfaces.delete(widgetId),
    reset: () => surfaces.clear(),
  }
}

export const historyAdmission = createHistoryAdmission({
  trackedWidgets: 200,
  recentUrls: 50,
  stationaryMs: 30 * 60_000,
  revisitMs: 5 * 60_000,
})
