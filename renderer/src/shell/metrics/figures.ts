// What the performance overlay says of the application's processes and of the open desk.
import type { ProcessMetric, WebContentsInfo } from '../../../../bridge/families/metrics.ts'

export interface Figure {
  label: string
  value: string
  warns?: boolean
}

const MOST_MEMORY_MB = 3072
const MOST_CPU = 80
const MOST_WIDGETS = 60
/** Each is a process of its own. */
const MANY_BROWSERS = 8
const MOST_WIRES = 50
const MOST_LISTED = 8

export const memoryText = (mb: number): string => (mb < 1024 ? `${mb} MB` : `${(mb / 1024).toFixed(1)} GB`)

export function systemFigures(processes: readonly ProcessMetric[]): Figure[] {
  const memory = processes.reduce((sum, { memMB }) => sum + memMB, 0)
  const cpu = Math.round(processes.reduce((sum, one) => sum + one.cpu, 0) * 10) / 10
  const one = (label: string, type: string): Figure[] => {
    const found = processes.find((process) => process.type === type)
    return found ? [{ label, value: memoryText(found.memMB) }] : []
  }
  return [
    { label: 'Total RAM', value: memoryText(memory), warns: memory > MOST_MEMORY_MB },
    { label: 'Total CPU', value: `${cpu}%`, warns: cpu > MOST_CPU },
    { label: 'Processes', value: String(processes.length) },
    { label: 'Renderers', value: String(processes.filter(({ type }) => type === 'Tab').length) },
    ...one('Main', 'Browser'),
    ...one('GPU', 'GPU'),
  ]
}

export function deskFigures(widgets: readonly { kind: string; archived: boolean }[], wires: number): Figure[] {
  const shown = widgets.filter(({ archived }) => !archived)
  const browsers = shown.filter(({ kind }) => kind === 'webview').length
  return [
    { label: 'Work widgets (desk)', value: String(shown.length), warns: shown.length > MOST_WIDGETS },
    { label: 'Browsers', value: String(browsers), warns: browsers >= MANY_BROWSERS },
    { label: 'Wires', value: String(wires), warns: wires > MOST_WIRES },
  ]
}

const shortAddress = (url: string): string => (URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') : '')

/** What each process shows, by its number. `widgetOf` names the widget in which a page stands. */
export function nameProcesses(pages: readonly WebContentsInfo[], widgetOf: (guest: number) => string | undefined): Map<number, string> {
  const names = new Map<number, Set<string>>()
  for (const { webContentsId, osPid, type, title, url } of pages) {
    const name = type === 'window' ? 'This window' : widgetOf(webContentsId) || shortAddress(url) || title
    if (!osPid || !name) continue
    names.set(osPid, (names.get(osPid) ?? new Set()).add(name))
  }
  return new Map([...names].map(([pid, all]) => [pid, [...all].join(', ')]))
}

export const largestProcesses = (processes: readonly ProcessMetric[], names: ReadonlyMap<number, string>): Figure[] =>
  processes
    .toSorted((a, b) => b.memMB - a.memMB)
    .slice(0, MOST_LISTED)
    .map(({ pid, type, name, memMB, cpu }) => {
      const known = names.get(pid)
      const kind = type === 'Tab' ? 'renderer' : type
      return { label: known ? `${known} · ${kind}` : [type, name].filter(Boolean).join(' · '), value: `${memoryText(memMB)} · ${cpu}%` }
    })
