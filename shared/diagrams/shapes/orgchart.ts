// People, roles and teams.
import { topBand } from './containers.ts'
import {
  at,
  type Box,
  boxed,
  circle,
  type Draw,
  type Extra,
  fill,
  inset,
  insetBy,
  line,
  PORTS_THIRDS,
  ports,
  type Row,
  rect,
  type ShapeDefinition,
  shade,
  shapes,
  stroke,
} from './kit.ts'

/**
 * Pairs of x and y as fractions of the box: the middle of each side first, then two more on the
 * bottom edge, at a quarter and three quarters of the width.
 */
const ORG_PORTS = ports('.5 0 1 .5 .5 1 0 .5 .25 1 .75 1')
/**
 * The const assertion keeps the literal type "left", which would otherwise widen to string.
 */
const left = { textAlign: 'left' } as const
/**
 * What the caller passes is spread last and wins over the defaults. The merge is shallow, so a
 * nested object such as defaultStyle is taken whole.
 */
const card = (defaultLabel: string, minW: number, minH: number, extra: Extra = {}): Extra => ({
  ports: ORG_PORTS,
  defaultLabel,
  minW,
  minH,
  ...extra,
})

/**
 * Circle centre and radius come from one place because both the drawing and the text inset need
 * them. At 220 by 72 the radius is min(23.04, 35.2) = 23.04 and the centre is at 10 + 23.04 =
 * 33.04, so text starts at 64.08.
 */
const avatar = ({ w, h }: Box): [cx: number, r: number] => {
  const r = Math.min(0.32 * h, 0.16 * w)
  return [Math.min(10, 0.05 * w) + r, r]
}
/**
 * A defaultStyle in extra replaces the left alignment set here instead of joining it, which is why
 * the vacant and contractor rows spread left into their own style. The paint argument decides
 * whether the avatar is shaded or, for a vacancy, only outlined.
 */
function personCard(id: string, label: string, defaultLabel: string, paint: typeof stroke, keywords: string, extra?: Extra): Row {
  const draw: Draw = (box) => {
    const [{ w, h }, [cx, r]] = [box, avatar(box)]
    return [fill(rect(0, 0, w, h, Math.min(10, 0.2 * h, 0.1 * w))), paint(circle(cx, h / 2, r))]
  }
  const beside = insetBy((box) => [avatar(box)[0] + avatar(box)[1] + 8, 4, 8])
  const words = `organisation, organization, person, employee, ${keywords}`
  return [id, label, 220, 72, draw, beside, words, card(defaultLabel, 40, 24, { defaultStyle: left, ...extra })]
}

/**
 * At a height of 96 the cap applies: 30, not 30.72. The label's top inset adds 4 to this same
 * value, so text stays below the band.
 */
const executiveBand = ({ h }: Box) => Math.min(0.32 * h, 30)
const executive: Draw = (box) => {
  // Card and band take the same corner radius, so the band's upper corners follow those of the
  // card.
  const k = Math.min(10, 0.15 * box.h, 0.1 * box.w)
  return [fill(rect(0, 0, box.w, box.h, k)), shade(topBand(box.w, executiveBand(box), k))]
}
/**
 * The vertical counterpart of avatar: centre y and radius. At 140 by 150 the radius is 30 and the
 * centre is at 40, so the text below starts at 40 + 30 + 6 = 76.
 */
const photo = ({ w, h }: Box): [cy: number, r: number] => {
  const r = Math.min(0.22 * w, 0.2 * h)
  return [Math.min(10, 0.08 * h) + r, r]
}
const upright: Draw = (box) => {
  const [{ w, h }, [cy, r]] = [box, photo(box)]
  return [fill(rect(0, 0, w, h, Math.min(10, 0.08 * w, 0.08 * h))), shade(circle(w / 2, cy, r))]
}
/**
 * Height of the heading strip, 28 at the default 180. The label is confined to it, which leaves
 * the rest of the box free for what the team contains.
 */
const teamTop = ({ h }: Box) => Math.min(0.25 * h, 28)
const team: Draw = (box) => [fill(rect(0, 0, box.w, box.h, 8)), stroke(line(0, teamTop(box), box.w, teamTop(box)))]
/**
 * Width of the stripe on the left, at most 12; the text inset adds 6 to it.
 */
const accent = ({ w }: Box) => 2 * Math.min(6, 0.05 * w)
const assistant: Draw = (box) => {
  const k = Math.min(8, 0.2 * box.h)
  return [fill(rect(0, 0, box.w, box.h, k)), shade(rect(0, 0, accent(box), box.h, k))]
}
/**
 * The strip lies along the bottom edge, so it is the lower text inset that grows with it: 6 + 2 =
 * 8 at a height of 48.
 */
const strip = ({ h }: Box) => Math.min(6, 0.15 * h)
const department: Draw = (box) => [fill(rect(0, 0, box.w, box.h)), shade(rect(0, box.h - strip(box), box.w, strip(box)))]

// biome-ignore format: one shape a row
export const ORGCHART_SHAPES: ShapeDefinition[] = shapes('Org chart', [
  personCard('org-person', 'Person card', 'Name\nTitle', shade, 'staff, member, card, profile, avatar'),
  ['org-executive', 'Executive card', 240, 96, executive, insetBy((box) => [10, executiveBand(box) + 4, 10, 4]), 'executive, ceo, leader, director, head, manager, vp', card('Name\nChief Executive', 40, 30, { color: '#1D4ED8' })],
  ['org-person-vertical', 'Person card (photo on top)', 140, 150, upright, insetBy((box) => [6, photo(box)[0] + photo(box)[1] + 6, 6, 6]), 'person, photo, profile, vertical card, headshot', card('Name\nTitle', 30, 40)],
  ['org-team', 'Team box', 300, 180, team, at((box) => [10, 0, box.w - 20, teamTop(box)]), 'team, group, squad, unit, container', { container: true, ports: PORTS_THIRDS, minW: 60, minH: 40, defaultLabel: 'Team' }],
  personCard('org-vacant', 'Vacant position', 'Vacant\nTitle', stroke, 'vacant, open role, hiring, tbd, unfilled, position', { defaultStyle: { strokeDash: 'dashed', ...left } }),
  ['org-assistant', 'Assistant', 170, 56, assistant, insetBy((box) => [accent(box) + 6, 4, 6]), 'assistant, pa, ea, executive assistant, support, staff', card('Name\nAssistant', 30, 20, { defaultStyle: left })],
  ['org-department', 'Department header', 260, 48, department, insetBy((box) => [8, 4, 8, strip(box) + 2]), 'department, division, function, header, business unit', card('Department', 40, 20, { defaultStyle: { bold: true } })],
  ['org-position', 'Role box', 180, 56, boxed(({ h }) => Math.min(6, 0.15 * h)), inset(8, 4), 'role, position, title, job', { ports: ORG_PORTS, defaultLabel: 'Role' }],
  personCard('org-contractor', 'Contractor', 'Name\nContractor', shade, 'contractor, freelancer, consultant, external, vendor, temp', { defaultStyle: { strokeDash: 'dotted', ...left } }),
], 'org chart')
