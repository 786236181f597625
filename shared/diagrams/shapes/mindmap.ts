// Topics of a mind map.
import {
  bounds,
  boxed,
  cloudPath,
  type Draw,
  fill,
  frac,
  inset,
  insetBy,
  line,
  lines,
  PORTS_8,
  poly,
  ports,
  round,
  type ShapeDefinition,
  shapes,
  stroke,
} from './kit.ts'

/**
 * Both central rows share this one object, so a change here alters the boxed and the oval topic
 * alike.
 */
const central = { ports: PORTS_8, defaultLabel: 'Central topic', defaultStyle: { bold: true, fontSize: 18 }, color: '#7C3AED' }
/**
 * Speech bubble traced clockwise as a single polygon, which leaves no seam between body and tail.
 * The tail's root spans 0.24 to 0.36 of the width while its tip sits at 0.2, so it leans to the
 * left.
 */
const callout: Draw = ({ w, h }) => {
  // The body ends here and the tail takes the other 22%. The row's bottom text inset repeats that
  // share as 0.22 * h + 4, so the two numbers must change together. At 150 by 70 the body ends at
  // 54.6 and the tip is at (30, 70).
  const b = 0.78 * h
  return fill(
    poly([
      [0, 0],
      [w, 0],
      [w, b],
      [0.36 * w, b],
      [0.2 * w, h],
      [0.24 * w, b],
      [0, b],
    ]),
  )
}
/**
 * The line sits one unit above the bottom edge, at y 35 for a height of 36; the maximum keeps it
 * from going negative when the box is lower than one unit.
 */
const underline: Draw = lines(({ w, h }) => stroke(line(0, Math.max(0, h - 1), w, Math.max(0, h - 1))))

// biome-ignore format: one shape a row
export const MINDMAP_SHAPES: ShapeDefinition[] = shapes('Mind map', [
  ['mind-central', 'Central topic', 200, 90, boxed(({ m }) => 0.3 * m), insetBy(({ m }) => [0.2 * m, 6]), 'central topic, main idea, root, core, centre, center', central],
  ['mind-central-oval', 'Central topic (oval)', 200, 110, round, frac(0.15, 0.16), 'central topic, root, oval, bubble', central],
  ['mind-main', 'Main topic', 150, 52, boxed(({ m }) => 0.25 * m), inset(10, 4), 'main topic, branch, idea, topic', { defaultLabel: 'Main topic', defaultStyle: { bold: true } }],
  ['mind-subtopic', 'Subtopic', 130, 36, underline, inset(4, 2, 4, 4), 'subtopic, leaf, underline, child, detail', { defaultLabel: 'Subtopic', outline: bounds, ports: ports('0 1 1 1 .5 0 .5 1'), defaultStyle: { fill: 'none' } }],
  ['mind-floating', 'Floating topic', 140, 48, boxed(({ m }) => 0.5 * m), insetBy(({ m }) => [0.35 * m, 4]), 'floating topic, free topic, detached, pill', { defaultLabel: 'Floating topic', defaultStyle: { strokeDash: 'dashed' } }],
  ['mind-callout', 'Callout topic', 150, 70, callout, insetBy(({ h }) => [8, 4, 8, 0.22 * h + 4]), 'callout, comment, note topic', { defaultLabel: 'Callout' }],
  ['mind-boundary', 'Boundary', 320, 220, ({ w, h }) => fill(cloudPath(w, h, 12)), frac(0.25, 0.14, 0.25, 0.72), 'boundary, group, cluster, cloud, enclose', { container: true, ports: PORTS_8, defaultLabel: 'Group', defaultStyle: { strokeDash: 'dashed', fillOpacity: 0.15 } }],
  ['mind-summary', 'Summary topic', 140, 48, boxed(4), inset(8, 4), 'summary, conclusion, roll up', { defaultLabel: 'Summary', defaultStyle: { bold: true } }],
], 'mind map')
