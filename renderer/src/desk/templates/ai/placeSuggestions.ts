// Puts accepted proposals on the desk, below what stands there, as one step to undo.
import { BUILD_KINDS, type BuildSuggestion } from '../../../../../shared/assistant/deskBuild.ts'
import { isObject } from '../../../../../shared/records/common.ts'
import { toHttpUrl } from '../../../../../shared/webAddress/toHttpUrl.ts'
import { looseObstacles } from '../../../lib/deskGeometry/sections.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { prepareWidgetSpecContent, type WidgetSpec } from '../../../lib/widgetRemoval/specContent.ts'
import { fitAllToView } from '../../canvas/views.ts'

const GAP = 20
const WIDEST = 1200
const ADDRESSED = new Set(['webview', 'pdf', 'gdoc', 'gsheet', 'gslide', 'email', 'image', 'video'])

/** Each with an id and a kind that can be made here. */
export function readSuggestions(value: unknown): BuildSuggestion[] {
  const used = new Set<string>()
  return (Array.isArray(value) ? value : []).filter(isObject).flatMap((one, index): BuildSuggestion[] => {
    const kind = BUILD_KINDS.find((known) => known === one.kind)
    if (!kind) return []
    let id = typeof one.id === 'string' ? one.id : ''
    for (let next = index + 1; !id || used.has(id); next++) id = `s${next}`
    used.add(id)
    const textOf = (given: unknown) => (typeof given === 'string' ? given : '')
    return [{ ...one, id, kind, title: textOf(one.title), reason: textOf(one.reason) }]
  })
}

/** What a model names as an address becomes content only when it is a plain web address. */
function specOf(suggestion: BuildSuggestion): WidgetSpec {
  const spec = suggestion as unknown as WidgetSpec
  if (!ADDRESSED.has(suggestion.kind)) return spec
  const address = typeof spec.content === 'string' && /^https?:/i.test(spec.content.trim()) ? toHttpUrl(spec.content.trim())?.href : ''
  return { ...spec, content: address ?? '' }
}

/** `placed` remembers what is there, so that trying again after a failure adds only the rest. */
export async function placeSuggestions(
  taskId: string,
  suggestions: readonly BuildSuggestion[],
  from: 'AI Setup' | 'Build with AI' | 'Starting kit',
  placed: Set<string>,
): Promise<void> {
  const obstacles = looseObstacles(useWidgetStore.getState().widgets)
  const left = obstacles.length ? Math.min(...obstacles.map(({ x }) => x)) : 60
  let y = obstacles.length ? Math.max(...obstacles.map((rect) => rect.y + rect.height)) + GAP : 80
  let [x, lowest] = [left, y]
  const wanted = suggestions.filter(({ id }) => !placed.has(id))
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    for (const suggestion of wanted) {
      const entry = findWidgetKind(suggestion.kind)
      const {
        content,
        title,
        width = entry?.defaultWidth ?? 260,
      } = await prepareWidgetSpecContent(specOf(suggestion), taskId, entry?.defaultContent)
      const height = entry?.defaultHeight ?? 200
      if (x > left && x + width > left + WIDEST) {
        x = left
        y = lowest + GAP
      }
      const color = suggestion.kind === 'sticky' ? '#fef08a' : null
      await useWidgetStore.getState().create({ taskId, kind: suggestion.kind, title, content, x, y, width, height, color })
      placed.add(suggestion.id)
      x += width + GAP
      lowest = Math.max(lowest, y + height)
    }
  } finally {
    endBatch(`Add ${wanted.length} ${wanted.length === 1 ? 'object' : 'objects'} from ${from}`)
  }
  fitAllToView()
}
