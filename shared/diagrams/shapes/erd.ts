// Entity tables, and the symbols of the Chen notation. Entity tables draw only
// their frames: the renderers write the label as rows.
import { topBand } from './containers.ts'
import {
  at,
  type Box,
  bounds,
  boxed,
  type Draw,
  type Extra,
  ellipse,
  fill,
  fpoly,
  frac,
  inset,
  insetBy,
  line,
  PORTS_THIRDS,
  ports,
  type Row,
  rect,
  round,
  type ShapeDefinition,
  shade,
  shapes,
  stroke,
  unit,
} from './kit.ts'

/**
 * The title strip takes 24% of the height up to 30 pixels, a cap reached at 125. A table 100 high
 * gets 24, the default 150 gets 30. The divider and the label box both measure with this function,
 * so they move together.
 */
const header = ({ h }: Box) => Math.min(0.24 * h, 30)
/**
 * Keeps 6 pixels free on either side. On a table narrower than 12 the width turns negative, and
 * `at` clamps it to 0.
 */
const headerText = at((box) => [6, 0, box.w - 12, header(box)])
const rows: Extra = { special: 'erdEntity', ports: PORTS_THIRDS, minW: 40, minH: 30 }

/**
 * Builds a complete row, so both entity tables share size, drawing and search words and differ
 * only in the key column and the extra `keywords`.
 */
function entityTable(id: string, label: string, keyColumn: boolean, keywords: string): Row {
  const draw: Draw = (box) => {
    const [{ w, h }, top] = [box, header(box)]
    // 18% of the width, at most 40: a table 200 wide puts the column line at 36. The line starts
    // at `top`, so it does not cut through the title strip.
    const key = Math.min(0.18 * w, 40)
    const parts = [fill(rect(0, 0, w, h, 4)), shade(topBand(w, top, 4)), stroke(line(0, top, w, top))]
    return keyColumn ? [...parts, stroke(line(key, top, key, h))] : parts
  }
  const words = `entity, table, record, database table, schema, ${keywords}`
  return [id, label, 200, 150, draw, headerText, words, { ...rows, defaultLabel: 'Entity' }]
}

/**
 * The divider uses the same `header` as `headerText`, which keeps the label above it at any size.
 */
const view: Draw = (box) => [fill(rect(0, 0, box.w, box.h, 4)), stroke(line(0, header(box), box.w, header(box)))]
/**
 * Gap between the two outlines of a double border. The fractions take over on small shapes: 130 by
 * 60 gives 5, 40 by 30 gives 3.2. Since the gap is at most 8% of the width and 12% of the height,
 * the inner outline cannot turn inside out.
 */
const border = ({ w, h }: Box) => Math.min(5, 0.08 * w, 0.12 * h)
/**
 * Only the outer rectangle is filled; the inner one is a stroke. The row's text insets add to the
 * same `border`, so the label starts inside the inner line.
 */
const weak: Draw = (box) => {
  const [{ w, h }, k] = [box, border(box)]
  return [fill(bounds(w, h)), stroke(rect(k, k, w - 2 * k, h - 2 * k))]
}
/**
 * Both radii shrink by the same gap: at 120 by 56 the outer ellipse has radii 60 and 28, the inner
 * one 55 and 23.
 */
const manyValued: Draw = (box) => {
  const [{ w, h }, k] = [box, border(box)]
  return [fill(ellipse(w / 2, h / 2, w / 2, h / 2)), stroke(ellipse(w / 2, h / 2, w / 2 - k, h / 2 - k))]
}
const diamond = ports('.5 0 1 .5 .5 1 0 .5')
/**
 * Scales with the shape instead of stopping at a pixel cap: at 130 by 80 its tips lie 10.4 pixels
 * in from the sides and 8 from top and bottom.
 */
const innerDiamond = ports('.5 .1 .92 .5 .5 .9 .08 .5')
const style = (defaultLabel: string, defaultStyle: Extra['defaultStyle']): Extra => ({ defaultLabel, defaultStyle })

// biome-ignore format: one shape a row
export const ERD_SHAPES: ShapeDefinition[] = shapes('ERD', [
  entityTable('erd-entity', 'Entity', false, "crows foot, crow's foot, attributes"),
  entityTable('erd-entity-keyed', 'Entity with key column', true, 'primary key, pk, fk, columns, crows foot'),
  ['erd-entity-simple', 'Entity (Chen)', 130, 60, boxed(), inset(6, 4), 'entity, chen, strong entity, rectangle', { defaultLabel: 'Entity' }],
  ['erd-weak-entity', 'Weak entity', 130, 60, weak, insetBy((box) => [border(box) + 4, border(box) + 2]), 'weak entity, double border, dependent, chen', { defaultLabel: 'Weak entity' }],
  ['erd-relationship', 'Relationship', 120, 72, unit('.5 0 1 .5 .5 1 0 .5'), frac(0.22), 'relationship, diamond, association, chen, relation', { defaultLabel: 'has' }],
  ['erd-identifying-relationship', 'Identifying relationship', 130, 80, ({ w, h }) => [fill(fpoly(w, h, diamond)), stroke(fpoly(w, h, innerDiamond))], frac(0.26), 'identifying relationship, double diamond, weak relationship, chen', { defaultLabel: 'owns' }],
  ['erd-attribute', 'Attribute', 110, 52, round, frac(0.14), 'attribute, property, field, column, ellipse, oval', { defaultLabel: 'attribute' }],
  ['erd-key-attribute', 'Key attribute', 110, 52, round, frac(0.14), 'key attribute, primary key, pk, identifier, underline', style('id', { underline: true })],
  ['erd-partial-key', 'Partial key attribute', 110, 52, round, frac(0.14), 'partial key, discriminator, weak key, underline', style('key', { underline: true, italic: true })],
  ['erd-multivalued-attribute', 'Multivalued attribute', 120, 56, manyValued, frac(0.16, 0.18), 'multivalued, multi-valued, double ellipse, list attribute', { defaultLabel: 'values' }],
  ['erd-derived-attribute', 'Derived attribute', 110, 52, round, frac(0.14), 'derived, computed, calculated, dashed ellipse', style('age', { strokeDash: 'dashed' })],
  ['erd-associative-entity', 'Associative entity', 140, 80, ({ w, h }) => [fill(bounds(w, h)), stroke(fpoly(w, h, diamond))], frac(0.24), 'associative entity, junction table, bridge, link table, many to many', { defaultLabel: 'Enrolment' }],
  ['erd-isa', 'ISA / subtype', 90, 70, unit('.5 0 1 1 0 1'), frac(0.26, 0.46, 0.26, 0.06), 'isa, is a, inheritance, specialisation, specialization, generalisation, subtype', { defaultLabel: 'ISA' }],
  ['erd-subtype-circle', 'Subtype discriminator', 36, 36, round, frac(0.14), 'disjoint, overlapping, d, o, subtype, category', { defaultLabel: 'd', aspectLocked: true }],
  ['erd-view', 'View', 200, 150, view, headerText, 'view, virtual table, query, materialised view, materialized view', { ...rows, ...style('View', { strokeDash: 'dashed' }) }],
])
