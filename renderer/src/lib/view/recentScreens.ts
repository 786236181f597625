// The screens opened last, newest first, for the lists that offer them again.
const key = 'ombri.view.recents'
const listed = new Set(
  (
    'home all-tasks calendar vault messages inbox mail documents collaborations insights files org people-map suite knowledge ' +
    'meetings apps forms sign projects reports flows api marketplace ombrix'
  ).split(' '),
)

export function readRecentScreens(): string[] {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
    return Array.isArray(value) ? value.filter((kind): kind is string => listed.has(kind)) : []
  } catch {
    return []
  }
}

export function recordRecentScreen(kind: string) {
  if (!listed.has(kind)) return
  try {
    localStorage.setItem(key, JSON.stringify([kind, ...readRecentScreens().filter((other) => other !== kind)].slice(0, 8)))
  } catch {
    // A full or refused storage only costs the list.
  }
}
