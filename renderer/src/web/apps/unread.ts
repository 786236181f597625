// How many unread items a site names in the labels that it has for screen readers.
export interface Seen {
  password: boolean
  labels: { label: string; holds: boolean }[]
}
/** What is asked of a page. */
export const LOOK = `(() => {
  const isCount = (element) => /\\d+\\s+unread/i.test(element.getAttribute('aria-label') ?? '')
  const found = [...document.querySelectorAll('[aria-label]')].filter(isCount)
  return {
    password: [...document.querySelectorAll('input[type=password]')].some((field) => field.offsetParent),
    labels: found.slice(0, 200).map((one) => ({ label: one.getAttribute('aria-label'), holds: found.some((other) => other !== one && one.contains(other)) })),
  }
})()`

/** What holds others counts them already. */
export function unreadOf(labels: Seen['labels']): number | null {
  const outer = labels.filter(({ holds }) => holds)
  const counted = (outer.length ? outer : labels).map(({ label }) => Number(/(\d[\d,]*)\s+unread/i.exec(label)?.[1]?.replaceAll(',', '')))
  return counted.length ? counted.reduce((sum, count) => sum + (count || 0), 0) : null
}
