// The menu of a web page, by what was clicked and where the page shows.
import type { DeskTarget, WebSurface } from '../../bridge/families/webMenu.ts'
import { AI_LANGUAGES, AI_MENU_LABELS, AI_TEXT_ACTIONS, AI_TONES } from '../../shared/aiTextActions.ts'
import { acceleratorOf, MENU } from '../../shared/commands.ts'
import type { MenuEntry, Submenu } from '../../shared/menus.ts'
import type { MenuClick } from '../platform/contract.ts'
import { type Group, hasText, isWebAddress, item, joinGroups, spellingGroup, submenu, textFieldGroups, withIcons } from './entries.ts'

export const DESKS_LISTED = 8

export interface DeskChoice {
  id: string
  title: string
}
export interface WebMenuContext {
  surface: WebSurface
  canGoBack: boolean
  canGoForward: boolean
  development: boolean
  /** Given on work surfaces alone. */
  desks?: readonly DeskChoice[]
}

export const isWorkSurface = (surface: WebSurface) => surface === 'desk' || surface === 'browser'

const aiMenu: Submenu = submenu(AI_MENU_LABELS.aiAssist, [
  AI_TEXT_ACTIONS.map(({ id, label }) => item(`ai:${id}`, label)),
  [
    submenu(AI_MENU_LABELS.changeTone, [
      AI_TONES.map((tone) => item(`ai:tone:${tone}`, tone)),
      [item('ai:custom-tone', AI_MENU_LABELS.customTone)],
    ]),
    submenu(AI_MENU_LABELS.translate, [
      AI_LANGUAGES.map((language) => item(`ai:translate:${language}`, language)),
      [item('ai:custom-language', AI_MENU_LABELS.customLanguage)],
    ]),
  ],
  [item('ai:custom', AI_MENU_LABELS.customPrompt)],
])

const deskMenu = (target: DeskTarget, desks: readonly DeskChoice[]): Submenu =>
  submenu(`Add ${target} to desk`, [
    [item(`desk:${target}:new`, 'New desk…')],
    desks.slice(0, DESKS_LISTED).map(({ id, title }) => item(`desk:${target}:${id}`, title.trim() || 'Untitled desk')),
    desks.length > DESKS_LISTED ? [item(`desk:${target}:choose`, 'Choose a desk…')] : [],
  ])

export function buildWebMenu(click: MenuClick, context: WebMenuContext, platform: string): MenuEntry[] {
  const { surface, canGoBack, canGoForward, development, desks } = context
  const work = isWorkSurface(surface)
  const selected = hasText(click.selection)
  const image = click.media === 'image' && click.source !== ''
  const video = click.media === 'video'
  const link = isWebAddress(click.link)
  const background = !link && !image && !video && !selected
  const text = textFieldGroups(click, { platform, assist: work, snippet: false, selectAll: true })
  const groups: Group[] = []

  if (click.editable) groups.push(spellingGroup(click), ...text)
  else {
    const object: MenuEntry[] = []
    if (link) {
      object.push(surface === 'desk' ? item('open-link-widget', 'Open link as a new browser work widget') : item('open-link', 'Open link'))
      object.push(item('open-link-external', 'Open link in default browser'))
    }
    if (image) {
      const enabled = /^(https?:\/\/|data:|blob:)/i.test(click.source)
      object.push(item('save-image', 'Save image as…', enabled ? {} : { enabled, hint: 'This image cannot be downloaded' }))
    }
    const clipboard: MenuEntry[] = selected ? [...(text[0] ?? [])] : []
    if (link) clipboard.push(item('copy-link', 'Copy link'))
    if (image) {
      const enabled = !/^data:/i.test(click.source)
      clipboard.push(item('copy-image', 'Copy image'))
      clipboard.push(
        item('copy-image-address', 'Copy image address', enabled ? {} : { enabled, hint: 'This image has no address of its own' }),
      )
    }
    if (video && isWebAddress(click.source)) clipboard.push(item('copy-video-address', 'Copy video address'))
    groups.push(object, clipboard)

    const askAssist = text.flat().find((entry) => entry !== 'separator' && 'id' in entry && entry.id === 'ask-assist')
    if (selected) groups.push(...text.slice(1).filter((group) => !askAssist || !group.includes(askAssist)))
    if (background) {
      const all = click.can.selectAll
      groups.push(
        [
          item('select-all', MENU.selectAll.label, {
            enabled: all,
            shortcut: acceleratorOf('selectAll', platform),
            ...(!all && { hint: 'Nothing to select' }),
          }),
        ],
        [
          item('back', 'Back', canGoBack ? {} : { enabled: false, hint: 'Nothing to go back to' }),
          item('forward', 'Forward', canGoForward ? {} : { enabled: false, hint: 'Nothing to go forward to' }),
          item('reload', 'Reload'),
        ],
      )
    }

    const program: MenuEntry[] = []
    if (work && selected && askAssist) program.push(askAssist, aiMenu)
    if (work && desks) {
      const targets: readonly (readonly [DeskTarget, boolean])[] = [
        ['selection', selected],
        ['link', link],
        ['image', image],
        ['video', video],
        ['page', background],
      ]
      for (const [target, applies] of targets) if (applies) program.push(deskMenu(target, desks))
    }
    groups.push(program)
  }

  if (surface === 'desk') groups.push([item('more-desk', 'More work widget actions…')])
  if (development) groups.push([item('inspect', 'Inspect element')])
  return withIcons(joinGroups(groups))
}
