// Puts accepted proposals on the desk, below what stands there, as one step to undo.
import { BUILD_KINDS, type BuildSuggestion } from '../../../../../shared/assistant/deskBuild.ts'
import { placeWidgetBatch, REFERENCE_VIEW } from '../../../../../shared/placement/zones.ts'
import { isObject } from '../../../../../shared/records/common.ts'
import { toHttpUrl } from '../../../../../shared/webAddress/toHttpUrl.ts'
import { FALLBACK_START_SIZE } from '../../../../../shared/widgetSizes.ts'
import { fitWidgetToViewport } from '../../../lib/deskGeometry/newWidget.ts'
import { looseObstacles } from '../../../lib/deskGeometry/sections.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { prepareWidgetSpecContent, type WidgetSpec } from '../../../lib/widgetRemoval/specContent.ts'
import { fitAllToView } from '../../canvas/views.ts'

/** Room to what stands there already, and where the first ones begin on an empty desk. */
const BELOW = 40
const TOP = 60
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
  const view = { ...REFERENCE_VIEW, top: obstacles.length ? Math.max(...obstacles.map((rect) => rect.y + rect.height)) + BELOW : TOP }
  const wanted = suggestions.filter(({ id }) => !placed.has(id))
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    const drafts = []
    for (const suggestion of wanted) {
      const { kind } = suggestion
      const entry = findWidgetKind(kind)
      const prepared = await prepareWidgetSpecContent(specOf(suggestion), taskId, entry?.defaultContent)
      const { width = prepared.width ?? FALLBACK_START_SIZE.width, height = FALLBACK_START_SIZE.height } = fitWidgetToViewport({
        kind,
        width: prepared.width ?? entry?.defaultWidth,
        height: entry?.defaultHeight,
      })
      drafts.push({ id: suggestion.id, kind, title: prepared.title, content: prepared.content, width, height })
    }
    const spots = placeWidgetBatch(drafts, view, obstacles)
    for (const [at, { id, ...draft }] of drafts.entries()) {
      const color = draft.kind === 'sticky' ? '#fef08a' : null
      await useWidgetStore.getState().create({ taskId, ...draft, ...spots[at], color })
      placed.add(id)
    }
  } finally {
    endBatch(`Add ${wanted.length} ${wanted.length === 1 ? 'object' : 'objects'} from ${from}`)
  }
  fitAllToView()
}
