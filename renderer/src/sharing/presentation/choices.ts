// How a shared desk opens and how its websites show: what the user has chosen, kept for each desk.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { PresentationRequest } from '../../../../shared/sharing/presentationRequest.ts'
import type { SiteMode } from '../../../../shared/webAddress/presentation.ts'
import { SITE_CHOICES, type SiteChoice } from '../../../../shared/webAddress/siteShows.ts'

export const SHARE_VIEWS = [
  { value: 'canvas', label: 'Canvas', hint: 'Everything where you put it' },
  { value: 'workcentre', label: 'Workcentre', hint: 'Tiles side by side, as you arranged them' },
  { value: 'columns', label: 'Columns', hint: 'Widgets in columns, as on a board' },
] as const
export type ShareView = (typeof SHARE_VIEWS)[number]['value']

export interface PresentationChoices {
  view: ShareView
  /** The recipient stays in that view. */
  lockView: boolean
  /** By widget; one that is not named follows its check. */
  sites: Readonly<Record<string, Exclude<SiteChoice, 'auto'>>>
}

const keyOf = (deskId: string) => `zv.share.presentation.${deskId}`
const viewFor = (viewMode: string): ShareView => (viewMode === 'workcentre' ? 'workcentre' : 'canvas')

export function readSharePresentationChoices(deskId: string, viewMode: string): PresentationChoices {
  const stored = parseJson(localStorage.getItem(keyOf(deskId)))
  const { view, lockView, sites } = isObject(stored) ? stored : {}
  const own = Object.entries(isObject(sites) ? sites : {}).flatMap(([id, given]) => {
    const choice = SITE_CHOICES.find((one) => one === given)
    return choice && choice !== 'auto' ? [[id, choice] as const] : []
  })
  return {
    view: SHARE_VIEWS.find(({ value }) => value === view)?.value ?? viewFor(viewMode),
    lockView: typeof lockView === 'boolean' ? lockView : true,
    sites: Object.fromEntries(own),
  }
}
export const saveSharePresentationChoices = (deskId: string, choices: PresentationChoices) =>
  localStorage.setItem(keyOf(deskId), JSON.stringify(choices))

/** What a site will show as; a plain link while its check is not done. */
export function shownWay(choice: SiteChoice, options: readonly SiteMode[] | undefined): SiteMode {
  if (!options?.length || choice === 'link') return 'link'
  if (choice === 'picture') return options.includes('picture') ? 'picture' : 'link'
  return options[0] ?? 'link'
}

export interface CheckedSite {
  widgetId: string
  options?: readonly SiteMode[]
}
/** "Opens in Canvas only; websites 3 live, 1 as pictures." */
export function describePresentationChoices(
  kind: string,
  { view, lockView, sites }: PresentationChoices,
  checked: readonly CheckedSite[],
): string {
  const ways = checked.filter(({ options }) => options?.length).map(({ widgetId, options }) => shownWay(sites[widgetId] ?? 'auto', options))
  const count = (...among: SiteMode[]) => ways.filter((way) => among.includes(way)).length
  const counts = [
    [count('live', 'embed'), 'live'],
    [count('picture'), 'as pictures'],
    [count('link'), 'as links'],
  ].filter(([many]) => many)
  const label = SHARE_VIEWS.find(({ value }) => value === view)?.label
  const parts = [
    ...(kind === 'task' ? [`Opens in ${label}${lockView ? ' only' : ''}`] : []),
    ...(counts.length ? [`websites ${counts.map(([many, words]) => `${many} ${words}`).join(', ')}`] : []),
  ]
  const text = parts.join('; ')
  return text && `${text.charAt(0).toUpperCase()}${text.slice(1)}.`
}

export function presentationRequest(
  kind: string,
  { view, lockView, sites }: PresentationChoices,
  { accountId, embedderOrigin }: { accountId: string | null; embedderOrigin: string },
): PresentationRequest {
  return {
    ...(kind === 'task' && { view, ...(lockView && { lockView }) }),
    ...(accountId && { layoutUserId: accountId }),
    ...(embedderOrigin && { embedderOrigin }),
    sites: { ...sites },
  }
}
