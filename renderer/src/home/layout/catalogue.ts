// The cards a dashboard can be made of.
import type { Tone } from '../../lib/kit/tones.ts'
import type { HomeCategory, HomeSize, HomeWidgetDef } from '../types.ts'

type More = Pick<HomeWidgetDef, 'multi' | 'config' | 'surfaces' | 'retired' | 'screen'>

/** The first size is the one a new card has. */
function card(
  id: string,
  name: string,
  blurb: string,
  [icon, tint]: [string, Tone],
  category: HomeCategory,
  sizes: string,
  more: More = {},
): HomeWidgetDef {
  const offered = sizes.split(' ') as [HomeSize, ...HomeSize[]]
  const defaultCol = offered.includes('lg') ? 'main' : 'rail'
  return { id, name, blurb, icon, tint, category, sizes: offered, defaultSize: offered[0], defaultCol, ...more }
}
const many = { multi: true } as const

export const HOME_WIDGETS: readonly [HomeWidgetDef, ...HomeWidgetDef[]] = [
  card('agenda', 'Today', 'What is planned and due today', ['event', 'emerald'], 'Smart', 'lg md stack'),
  card('continue', 'Continue where you left off', 'Your latest documents', ['history', 'indigo'], 'Smart', 'lg md', { screen: 'document' }),
  card('one-thing', 'One thing now', 'The one task that needs you most', ['center_focus_strong', 'rose'], 'Smart', 'md sm'),
  card('start-here', 'Start here', 'What to begin with, and why', ['auto_awesome', 'amber'], 'Smart', 'md lg'),
  card('pulse', 'Pulse', 'Open, due and closed work in four figures', ['monitoring', 'violet'], 'Smart', 'md lg'),
  card('analytics', 'Analytics', 'How the work is going, list by list', ['insights', 'sky'], 'Smart', 'md lg'),
  card('where-was-i', 'Where was I', 'The desk you worked on last', ['undo', 'sky'], 'Smart', 'md sm'),
  card('quick', 'Quick actions', 'Four ways to begin', ['bolt', 'amber'], 'Actions', 'md sm'),
  card('focus-timer', 'Focus timer', 'Five minutes to get going', ['timer', 'teal'], 'Actions', 'sm icon'),
  card('new-desk', 'New desk', 'Empty, or from a starter', ['add_circle', 'sky'], 'Actions', 'icon'),
  card('transcribe', 'Transcribe', 'Say it once, keep it as text', ['mic', 'rose'], 'Actions', 'icon md'),
  card('new-meeting', 'New meeting', 'Start or plan a meeting', ['video_call', 'violet'], 'Actions', 'icon md'),
  card('discover', 'Discover', 'Turn an idea into a plan by talking', ['explore', 'amber'], 'Actions', 'icon', { screen: 'ombrix' }),
  card('navigator', 'Rooms and desks', 'Every room with its desks', ['meeting_room', 'teal'], 'Navigation', 'lg'),
  card('pinned-desk', 'Pinned desk', 'One desk, always at hand', ['push_pin', 'sky'], 'Navigation', 'md sm', { ...many, config: 'desk' }),
  card('room-portal', 'Room portal', 'The latest desks of one room', ['door_open', 'teal'], 'Navigation', 'lg md', {
    ...many,
    config: 'room',
  }),
  card('shortcuts', 'Shortcuts', 'Desks, documents, websites and apps', ['link', 'indigo'], 'Navigation', 'md sm lg stack', many),
  card('app-launcher', 'App launcher', 'Your connected apps', ['apps', 'violet'], 'Navigation', 'md lg', { screen: 'connected-app' }),
  card('desk-widget', 'Widget from a desk', 'One object of a desk, live', ['dashboard_customize', 'sky'], 'Live', 'lg md stack', {
    ...many,
    config: 'object',
  }),
  card('office-document', 'Document', 'One document to read and edit here', ['description', 'purple'], 'Live', 'lg md stack', {
    ...many,
    config: 'document',
  }),
  card('work-widget', 'Work widget', 'One of your saved work widgets', ['widgets', 'emerald'], 'Live', 'lg md stack', {
    ...many,
    config: 'file',
  }),
  card('app-browser', 'Web page', 'A page that stays open', ['public', 'indigo'], 'Live', 'lg md stack', { ...many, config: 'page' }),
  card('connected-app', 'Connected app', 'One app with what is new in it', ['hub', 'cyan'], 'Live', 'sm icon lg', many),
  card('app-mail', 'Mail', 'Your newest messages', ['mail', 'rose'], 'Communication', 'lg md stack'),
  card('app-chat', 'Chat', 'Your conversations', ['forum', 'sky'], 'Communication', 'lg md stack'),
  card('app-calendar', 'Calendar', 'The days ahead', ['calendar_month', 'violet'], 'Live', 'lg md stack'),
  card('app-files', 'Files', 'Your files and folders', ['folder', 'sky'], 'Live', 'lg md stack'),
  card('app-vault', 'OmbrixVault', 'Your passwords', ['lock', 'stone'], 'Live', 'lg md stack'),
  card('people-home', 'People', 'Everybody you work with', ['groups', 'indigo'], 'Communication', 'lg', { surfaces: ['people'] }),
  card('attention', 'Focus', 'All lists of what needs you', ['notifications', 'amber'], 'Smart', 'lg md sm'),
  card('att-tasks', 'To do', 'Tasks that wait for you', ['check_circle', 'sky'], 'Smart', 'sm md lg'),
  card('att-reviews', 'Review', 'What you were asked to look at', ['rate_review', 'violet'], 'Smart', 'sm md lg'),
  card('att-ack', 'Respond', 'Who waits for your answer', ['reply', 'teal'], 'Smart', 'sm md lg'),
  card('att-calendar', 'Coming up', 'What is due next', ['upcoming', 'amber'], 'Smart', 'sm md lg'),
  card('att-completed', 'Completed', 'What you have finished', ['task_alt', 'emerald'], 'Smart', 'sm md lg'),
  card('att-stale', 'Stale desks', 'Desks that have gone quiet', ['hourglass_empty', 'stone'], 'Smart', 'sm md lg'),
  card('att-system', 'System', 'What Ombrix itself has to say', ['settings', 'stone'], 'Smart', 'sm md lg'),
  card('standup', 'Standup', 'What happened since yesterday', ['campaign', 'orange'], 'Smart', 'lg md'),
  card('overdue', 'Overdue radar', 'What is past its date', ['priority_high', 'red'], 'Smart', 'md lg'),
  card('activity', 'Recent activity', 'New and finished work', ['history', 'indigo'], 'Smart', 'md lg'),
  card('create', 'Create new', 'Documents, tables, slides and desks', ['add_circle', 'purple'], 'Actions', 'md sm', { screen: 'document' }),
  card('pinned-conversation', 'Pinned conversation', 'One person or chat, always at hand', ['forum', 'sky'], 'Communication', 'md sm', {
    ...many,
    config: 'conversation',
    screen: 'messages',
  }),
  card('stalled', 'Stalled desk', 'The desk that has waited longest', ['hourglass_bottom', 'orange'], 'Smart', 'md sm'),
]

const byId = new Map(HOME_WIDGETS.map((entry) => [entry.id, entry]))
export const isHomeWidget = (id: unknown): id is string => typeof id === 'string' && byId.has(id)

/** The first entry for an id that nobody knows. */
export const homeWidgetDef = (id: string): HomeWidgetDef => byId.get(id) ?? HOME_WIDGETS[0]

export const fitHomeSize = ({ sizes, defaultSize }: HomeWidgetDef, size: HomeSize): HomeSize => (sizes.includes(size) ? size : defaultSize)
