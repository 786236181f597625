// Which of our shapes a shape of a draw.io file becomes.
import { isShapeId } from '../registry.ts'
import { DEFAULT_SHAPE } from '../types.ts'

/** By the file's lower-cased shape name; the first id that the library knows counts. */
export const DRAWIO_SHAPE_ALIASES: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries({
    rhombus: 'decision',
    triangle: 'triangle',
    hexagon: 'hexagon',
    parallelogram: 'data',
    trapezoid: 'trapezoid',
    process: 'fc-predefined-process',
    cylinder: 'database',
    cylinder3: 'database',
    cloud: 'basic-cloud',
    document: 'fc-document',
    note: 'basic-folded-corner note',
    card: 'fc-card',
    cube: 'basic-cube',
    step: 'chevron',
    actor: 'uml-actor',
    umlactor: 'uml-actor',
    text: 'note',
    image: 'image',
    line: 'basic-line-h',
    swimlane: 'cont-card',
    callout: 'callout',
    or: 'fc-or',
    xor: 'fc-summing-junction',
    datastorage: 'fc-stored-data',
    tape: 'fc-paper-tape',
    doubleellipse: 'uml-final circle',
    internalstorage: 'fc-internal-storage',
    manualinput: 'fc-manual-input',
    delay: 'fc-delay',
    display: 'fc-display',
    looplimit: 'fc-loop-limit',
    offpageconnector: 'fc-off-page-connector',
    folder: 'uml-package',
    component: 'uml-component',
    module: 'uml-component',
    umllifeline: 'uml-lifeline',
    umlframe: 'uml-frame',
    umlboundary: 'uml-boundary',
    umlcontrol: 'uml-control',
    umlentity: 'uml-entity',
    singlearrow: 'arrow',
    doublearrow: 'arrow-left-right',
    cross: 'cross',
    table: 'table-3x3',
    'fc:annotation_1': 'fc-annotation',
    'fc:annotation_2': 'fc-annotation',
    'fc:data': 'data',
    'fc:database': 'database',
    'fc:decision': 'decision',
    'fc:direct_data': 'fc-direct-access-storage',
    'fc:document2': 'fc-document',
    'fc:extract_or_measurement': 'fc-extract',
    'fc:merge_or_storage': 'fc-merge',
    'fc:off-page_reference': 'fc-off-page-connector',
    'fc:preparation': 'hexagon',
    'fc:process': 'process',
    'fc:sequential_data': 'fc-sequential-access',
    'fc:start_1': 'fc-start-circle',
    'fc:start_2': 'fc-start-circle',
    'fc:summing_function': 'fc-summing-junction',
    'fc:terminator': 'terminator',
  }).map(([name, ids]) => [name, ids.split(' ')]),
)

export interface MappedShape {
  shape: string
  /** False when nothing fits and it became a plain rectangle. */
  known: boolean
  flipY?: true
}

export const firstKnownShape = (ids: readonly string[]): string => ids.find(isShapeId) ?? ids.at(-1) ?? DEFAULT_SHAPE

const FLOWCHART = 'mxgraph.flowchart.'
const BASIC = 'mxgraph.basic.'

export function mapDrawioShape(base: readonly string[], keys: ReadonlyMap<string, string>, square: boolean): MappedShape {
  const own = keys.get('ombriShape')
  if (isShapeId(own)) return { shape: own, known: true }
  let name = (keys.get('shape') ?? base[0] ?? '').trim()
  if (name.startsWith(FLOWCHART)) name = `fc:${name.slice(FLOWCHART.length)}`
  else if (name.startsWith(BASIC)) {
    name = name.slice(BASIC.length)
    if (isShapeId(`basic-${name}`)) return { shape: `basic-${name}`, known: true }
  }
  const lower = name.toLowerCase()
  if (['', 'rect', 'rectangle', 'label'].includes(lower)) {
    const capsule = keys.get('rounded') === '1' && keys.get('absoluteArcSize') !== '1' && Number(keys.get('arcSize') || 0) >= 40
    return { shape: capsule ? 'terminator' : 'process', known: true }
  }
  if (lower === 'ellipse') return { shape: square ? 'circle' : firstKnownShape(['basic-ellipse', 'circle']), known: true }
  if (lower === 'fc:manual_operation') return { shape: 'trapezoid', known: true, flipY: true }
  const alias = DRAWIO_SHAPE_ALIASES.get(lower)
  if (alias) return { shape: firstKnownShape(alias), known: true }
  const flowchart = lower.startsWith('fc:') ? `fc-${lower.slice(3).replaceAll('_', '-')}` : ''
  if (isShapeId(flowchart)) return { shape: flowchart, known: true }
  return isShapeId(name) ? { shape: name, known: true } : { shape: DEFAULT_SHAPE, known: false }
}
