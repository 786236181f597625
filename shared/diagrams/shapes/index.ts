// Every shape table in the order of the index: of two shapes with one id the first would win.
import { ARROW_SHAPES } from './arrows.ts'
import { BASIC_SHAPES } from './basic.ts'
import { BPMN_SHAPES } from './bpmn.ts'
import { CALLOUT_SHAPES } from './callouts.ts'
import { CLOUD_SHAPES } from './cloud.ts'
import { CONTAINER_SHAPES } from './containers.ts'
import { ERD_SHAPES } from './erd.ts'
import { FLOWCHART_SHAPES } from './flowchart.ts'
import type { ShapeDefinition } from './kit.ts'
import { LEGACY_SHAPES } from './legacy.ts'
import { MINDMAP_SHAPES } from './mindmap.ts'
import { NETWORK_SHAPES } from './network.ts'
import { ORGCHART_SHAPES } from './orgchart.ts'
import { STICKY_SHAPES } from './stickies.ts'
import { TABLE_SHAPES } from './tables.ts'
import { UML_SHAPES } from './uml.ts'
import { WIREFRAME_SHAPES } from './wireframe.ts'

/**
 * Spreading keeps the row order within each table and takes over the same definition objects, not
 * copies. The legacy table leads, so a later table that reused one of its ids could not replace
 * the shape that stored diagrams name. Shapes of one category need not be neighbours: legacy
 * 'Flowchart' rows stand apart from the newer ones.
 */
export const ALL: readonly ShapeDefinition[] = [
  ...LEGACY_SHAPES,
  ...BASIC_SHAPES,
  ...FLOWCHART_SHAPES,
  ...ARROW_SHAPES,
  ...CONTAINER_SHAPES,
  ...CALLOUT_SHAPES,
  ...STICKY_SHAPES,
  ...TABLE_SHAPES,
  ...UML_SHAPES,
  ...ERD_SHAPES,
  ...BPMN_SHAPES,
  ...NETWORK_SHAPES,
  ...CLOUD_SHAPES,
  ...ORGCHART_SHAPES,
  ...MINDMAP_SHAPES,
  ...WIREFRAME_SHAPES,
]
