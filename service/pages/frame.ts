// The page around what was shared: who it is from, how to take it along, and the desk as it lies.
import { createHash } from 'node:crypto'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { Reply } from '../reply.ts'
import type { DeskView, ShownColumn, ShownDesk, ShownShare } from './desks.ts'
import { iconOf, LOCK, MARK, STYLE } from './style.ts'
import type { ShownWidget } from './widgets.ts'

const MARGIN = 20
const WORDS = new Set(['sticky', 'note', 'markdown', 'page', 'card', 'doc', 'living-doc', 'voice-recorder', 'agent'])

/** They are seen without any words too. */
const BARE = new Set(['section', 'sticky', 'shape'])

/** Nothing of a page runs or loads but what is named here. */
function policyOf(script: string, framesSites: boolean): string {
  const hash = script && `'sha256-${createHash('sha256').update(script).digest('base64')}'`
  const rules = {
    'default-src': "'none'",
    'script-src': hash || "'none'",
    'connect-src': script ? "'self'" : "'none'",
    'style-src': "'unsafe-inline'",
    'img-src': "'self' data:",
    'media-src': "'self'",
    'frame-src': framesSites ? "'self' https:" : "'self'",
    'base-uri': "'none'",
    'form-action': "'self'",
    'frame-ancestors': "'none'",
  }
  return Object.entries(rules)
    .map((rule) => rule.join(' '))
    .join('; ')
}
export function pageReply(status: number, title: string, body: string, script = ''): Reply {
  const head = `<meta charset="utf-8"><meta name="viewport" content="width=device-width"><meta name="robots" content="noindex"><link rel="icon" href="data:image/svg+xml,${encodeURIComponent(MARK.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"'))}"><title>${escapeHtml(title)}</title><style>${STYLE}</style>`
  const html = `<!doctype html><html lang="en"><head>${head}</head><body>${body}${script && `<script>${script}</script>`}</body></html>`
  return new Reply(
    status,
    {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': policyOf(script, body.includes('<iframe class="capture" sandbox="allow-scripts')),
    },
    html,
  )
}
export const messageReply = (status: number, title: string, text: string): Reply =>
  pageReply(status, title, `<div class="message">${MARK}<h1>${escapeHtml(title)}</h1><p>${escapeHtml(text)}</p></div>`)

function widgetHtml(widget: ShownWidget, left: number, top: number, owner: string): string {
  const { kind, title, color, body, kept, x, y, width, height } = widget
  const place = `--x:${Math.round(x - left)}px;--y:${Math.round(y - top)}px;--w:${Math.round(width)}px;--h:${Math.round(height)}px`
  const line = (icon: string, words: string) =>
    `<section class="widget kept" style="${place}">${icon}<span>${escapeHtml(words)}</span></section>`
  if (kept) return line(LOCK, `“${kept}” is private and stayed with ${owner}.`)
  if (!body && !BARE.has(kind))
    return line(iconOf(kind), title ? `“${title}” is not shown on this page.` : 'There is nothing to show here.')
  if (kind === 'sticky')
    return `<section class="widget sticky" style="${place}${color ? `;--paper:${color}` : ''}"><div>${body}</div></section>`
  const isFlush = /^<(?:table class="grid"|img class="full"|iframe|video)/.test(body)
  const header = title ? `<header>${iconOf(kind)}<span class="cut">${escapeHtml(title)}</span></header>` : ''
  const looks = isFlush ? 'flush' : WORDS.has(kind) ? 'words' : ''
  return `<section class="widget${kind === 'section' ? ' section' : ''}" style="${place}">${header}<div class="${looks}">${body}</div></section>`
}
const boardHtml = (columns: readonly ShownColumn[], owner: string) =>
  `<div class="board">${columns
    .map(
      ({ title, widgets }) =>
        `<section class="columns"><h2 class="name">${escapeHtml(title)}</h2>${widgets.map((widget) => widgetHtml(widget, 0, 0, owner)).join('')}</section>`,
    )
    .join('')}</div>`
function deskHtml({ title, description, widgets, view = 'canvas', columns }: ShownDesk, named: boolean, owner: string): string {
  const left = Math.min(...widgets.map(({ x }) => x)) - MARGIN
  const top = Math.min(...widgets.map(({ y }) => y)) - MARGIN
  const width = Math.max(...widgets.map((widget) => widget.x + widget.width)) - left + MARGIN
  const height = Math.max(...widgets.map((widget) => widget.y + widget.height)) - top + MARGIN
  // Sections lie below what stands in them; the rest in reading order, which is also that of a narrow screen.
  const inOrder = widgets.toSorted(
    (one, other) => Number(other.kind === 'section') - Number(one.kind === 'section') || one.y - other.y || one.x - other.x,
  )
  const head = `${named && title ? `<h2 class="name">${escapeHtml(title)}</h2>` : ''}${description ? `<p class="about">${escapeHtml(description)}</p>` : ''}`
  if (view === 'columns' && columns && widgets.length) return head + boardHtml(columns, owner)
  const desk = widgets.length
    ? `<div class="desk${view === 'columns' ? ' columns' : ''}" style="--w:${Math.round(width)}px;--h:${Math.round(height)}px">${inOrder.map((widget) => widgetHtml(widget, left, top, owner)).join('')}</div>`
    : '<p class="name quiet">This desk is empty.</p>'
  return head + desk
}

export interface Framed {
  share: ShownShare
  from: string
  at: number | null
  /** Hands the shared thing to the application. */
  take: { address: string; isCopy: boolean; isDesk?: boolean } | null
  websiteUrl: string
  /** What a live page asks again and again. */
  revision?: { address: string; number: number }
}
const DESK_VIEWS = ['canvas', 'workcentre', 'columns'] as const satisfies readonly DeskView[]
const VIEW_NAMES: Record<DeskView, string> = { canvas: 'Canvas', workcentre: 'Workcentre', columns: 'Columns' }
const dateOf = (at: number) => {
  const day = new Date(at).toLocaleDateString('en-GB', { day: 'numeric', month: 'long', timeZone: 'UTC' })
  return `${day}, ${new Date(at).toISOString().slice(11, 16)}`
}

/** Puts the next revision in the place of this one; whoever reads keeps their place. A page that was taken back says so. */
const followScript = (address: string, number: number) =>
  `let seen=${number};setInterval(async()=>{if(document.hidden)return;try{const told=await fetch(${JSON.stringify(address)});if(told.status===404)return location.reload();const{revision}=await told.json();if(!revision||revision===seen)return;const next=new DOMParser().parseFromString(await(await fetch(location.href)).text(),'text/html');for(const part of['header','main'])document.querySelector(part).replaceChildren(...next.querySelector(part).childNodes);seen=revision}catch{}},2000)`

export function shareReply({ share, from, at, take, websiteUrl, revision }: Framed): Reply {
  const title = share.title || 'Shared with you'
  const owner = from.split(' ')[0] ?? from
  const body =
    share.desks.map((desk) => deskHtml(desk, share.desks.length > 1, owner)).join('') ||
    `<article class="paper words">${share.body || '<p class="quiet">There is nothing to show here.</p>'}</article>`
  const when = at ? `<span class="long">, as of <time datetime="${new Date(at).toISOString()}">${dateOf(at)} UTC</time></span>` : ''
  const website = /^https?:/.test(websiteUrl) ? `<a class="button other" href="${escapeHtml(websiteUrl)}">Get OmbrixDesk</a>` : ''
  const adding = take?.isDesk ? ['Download this desk', 'Download'] : ['Add to my workspace', 'Add']
  const [long, short] = take?.isCopy ? adding : ['Open in OmbrixDesk', 'Open']
  const taking = take
    ? `<a class="button main" href="${escapeHtml(take.address)}"><span class="long">${long}</span><span class="short">${short}</span></a>`
    : ''
  const shownView = share.desks[0]?.view ?? 'canvas'
  const views = share.canSwitch
    ? `<nav class="long" aria-label="View">${DESK_VIEWS.map((view) => `<a href="?view=${view}"${view === shownView ? ' aria-current="true"' : ''}>${VIEW_NAMES[view]}</a>`).join('')}</nav>`
    : ''
  const top = `<header class="top">${MARK}<div><h1 class="cut">${escapeHtml(title)}</h1><p class="cut">From ${escapeHtml(from)}${when}</p></div>${views}${website}${taking}</header>`
  return pageReply(200, title, `${top}<main>${body}</main>`, revision ? followScript(revision.address, revision.number) : '')
}
