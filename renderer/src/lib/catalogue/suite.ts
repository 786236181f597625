// The products of the suite in their seven families, as the suite and product screens describe them.
import type { View } from '../view/views.ts'

export const SUITE_FAMILIES = [
  { key: 'office', name: 'OmbrixOffice', tagline: 'Create anything.', accent: '#f59e0b' },
  { key: 'work', name: 'OmbrixWork', tagline: 'Run the work.', accent: '#ef4444' },
  { key: 'ai', name: 'OmbrixAI', tagline: 'Add intelligence.', accent: '#8b5cf6' },
  { key: 'data', name: 'OmbrixData', tagline: 'See it. Understand it. Act on it.', accent: '#0ea5e9' },
  { key: 'build', name: 'OmbrixBuild', tagline: 'Build your own tools.', accent: '#10b981' },
  { key: 'connect', name: 'OmbrixConnect', tagline: 'Connect everything.', accent: '#6366f1' },
  { key: 'ops', name: 'OmbrixOps', tagline: 'Run the whole business.', accent: '#14b8a6' },
] as const
export type SuiteFamily = (typeof SUITE_FAMILIES)[number]['key']

export interface SuiteProduct {
  /** As in the catalogues of products and tools. */
  key: string
  name: string
  group: SuiteFamily
  tagline: string
  status: 'ready' | 'soon'
  icon: string
  accent: string
  about: string
  /** What sets it apart. */
  edges: readonly string[]
  /** Read after "instead of". */
  insteadOf: string
  /** What is still to come, a line each. */
  planned?: readonly string[]
  /** "canvas" opens the desk. */
  launch: 'canvas' | View
}

type Words = Pick<SuiteProduct, 'tagline' | 'about' | 'edges' | 'insteadOf'>
const product = (
  key: string,
  name: string,
  group: SuiteFamily,
  icon: string,
  accent: string,
  launch: SuiteProduct['launch'],
  words: Words,
): SuiteProduct => ({ key, name, group, status: 'ready', icon, accent, launch, ...words })
const office = (app: string): View => ({ kind: 'office', app })

export const SUITE_PRODUCTS: readonly SuiteProduct[] = [
  product('ombridesk', 'OmbrixDesk', 'office', 'space_dashboard', '#6366f1', 'canvas', {
    tagline: 'Your visual workspace.',
    about:
      'A spatial desktop where every document, table, chart, file and tool lives together on one infinite canvas, wired up the way you actually think, instead of buried in folders and tabs.',
    edges: [
      'You see the whole work surface at once, not one file in one window.',
      'Live wires join your tools, so a change in one updates the next.',
      'AI agents stand on the desk beside the work they act on.',
    ],
    insteadOf: 'a folder of disconnected files',
  }),
  product('docs', 'OmbrixWrite', 'office', 'description', '#8b5cf6', office('docs'), {
    tagline: 'Write it once, well.',
    about: 'Documents with pages, comments and styles that open beside the notes and figures they are made from.',
    edges: ['Sources stay in view while you write.', 'Every version is kept and can be brought back.'],
    insteadOf: 'a word processor in a window of its own',
  }),
  product('sheets', 'OmbrixCells', 'office', 'table_chart', '#06b6d4', office('sheets'), {
    tagline: 'Figures that keep up.',
    about: 'Spreadsheets with formulas, charts and rules whose results flow on to the rest of your desk.',
    edges: ['A cell can feed a chart or a document on the same desk.', 'Opens and saves the files your colleagues use.'],
    insteadOf: 'a spreadsheet that is out of date when you send it',
  }),
  product('slides', 'OmbrixDeck', 'office', 'slideshow', '#ec4899', office('slides'), {
    tagline: 'Say it in slides.',
    about: 'Presentations that are drafted from the work on your desk and shown from the same place.',
    edges: ['Charts and pictures stay linked to where they came from.', 'Speaker notes and timer stand beside the slide.'],
    insteadOf: 'an evening of copying and pasting',
  }),
  product('diagrams', 'OmbrixDiagrams', 'office', 'account_tree', '#7c3aed', office('diagrams'), {
    tagline: 'Draw how it works.',
    about: 'Flow charts, plans and maps of systems with shapes that keep their connections when you move them.',
    edges: ['Text becomes a first diagram in one step.', 'Layouts tidy themselves when you ask for it.'],
    insteadOf: 'boxes and arrows on a whiteboard photo',
  }),
  product('design', 'OmbrixDesign', 'office', 'ombrix:design', '#d946ef', office('design'), {
    tagline: 'Make it look right.',
    about: 'Posters, posts and pages from templates that follow your own colours and fonts.',
    edges: ['Your brand is applied for you.', 'One design is fitted to every size you need.'],
    insteadOf: 'a design tool that takes a course to learn',
  }),
  product('draw', 'OmbrixDraw', 'office', 'brush', '#f43f5e', office('draw'), {
    tagline: 'Think with a pen.',
    about: 'Vector drawings and freehand sketches that stay sharp at every size.',
    edges: ['Rough strokes can become clean shapes.', 'Drawings open where the idea belongs.'],
    insteadOf: 'a scanned page from a sketchbook',
  }),
  product(
    'files',
    'Files',
    'office',
    'folder',
    '#0ea5e9',
    { kind: 'files' },
    {
      tagline: 'Everything you keep.',
      about: 'All files of your desks in one place, searchable by what is written in them.',
      edges: ['A file knows the desks it lies on.', 'Nothing is lost: the Trash keeps what you remove.'],
      insteadOf: 'a download folder nobody dares to open',
    },
  ),
  product(
    'projects',
    'Plans',
    'work',
    'account_tree',
    '#8b5cf6',
    { kind: 'projects' },
    {
      tagline: 'From plan to done.',
      about: 'Plans with milestones, dependencies and a timeline, joined to the desks where the work happens.',
      edges: ['A late task shows what it moves.', 'Progress comes from the work, not from reports.'],
      insteadOf: 'a project plan that is right for one day',
    },
  ),
  product(
    'all-tasks',
    'All desks',
    'work',
    'checklist',
    '#10b981',
    { kind: 'all-tasks' },
    {
      tagline: 'One list, nothing forgotten.',
      about: 'Every desk and task across your rooms, in the order in which it needs you.',
      edges: ['It shows the next step first.', 'What can wait stays out of sight.'],
      insteadOf: 'five lists on three devices',
    },
  ),
  product(
    'calendar',
    'Calendar',
    'work',
    'calendar_month',
    '#7c3aed',
    { kind: 'calendar' },
    {
      tagline: 'Time you can see.',
      about: 'Appointments, time blocks and deadlines side by side, with room left for what you planned.',
      edges: ['A task becomes a time block by dragging it.', 'Missed blocks find a new place.'],
      insteadOf: 'a diary that knows nothing of your work',
    },
  ),
  product(
    'collaborations',
    'Collaborations',
    'work',
    'groups',
    '#f59e0b',
    { kind: 'collaborations' },
    {
      tagline: 'Work with others, calmly.',
      about: 'The desks you share and the people you share them with, with what has changed since you looked.',
      edges: ['You see changes, not a stream of messages.', 'Access ends when you say so.'],
      insteadOf: 'attachments called final-2',
    },
  ),
  product(
    'shared',
    'Shared with me',
    'work',
    'folder_shared',
    '#14b8a6',
    { kind: 'shared' },
    {
      tagline: 'What others gave you.',
      about: 'Desks and files that other people have shared, kept apart from your own.',
      edges: ['One place for every invitation.', 'Take a copy and make it yours.'],
      insteadOf: 'a search through old mail',
    },
  ),
  product(
    'assist',
    'OmbrixAssist',
    'ai',
    'auto_awesome',
    '#8b5cf6',
    { kind: 'ombrix' },
    {
      tagline: 'Help that knows your desk.',
      about: 'An assistant that reads what lies on your desk, answers from it and does the next step when you agree.',
      edges: ['You see every change before it is made.', 'Each of its steps can be undone.'],
      insteadOf: 'explaining everything to a chat window again',
    },
  ),
  product(
    'zuderuvoze',
    'OmbrixBrain',
    'ai',
    'neurology',
    '#6366f1',
    { kind: 'zuderuvoze', app: 'ask' },
    {
      tagline: 'What you know, found again.',
      about: 'The knowledge of your workspace as answers, a map and decisions with their reasons.',
      edges: ['Answers name their sources.', 'It tells you when a change puts a decision at risk.'],
      insteadOf: 'a wiki that nobody updates',
    },
  ),
  product(
    'search',
    'Search',
    'data',
    'search',
    '#0ea5e9',
    { kind: 'search' },
    {
      tagline: 'Find it by what you remember.',
      about: 'One search over desks, documents, files, messages and meetings, by words or by meaning.',
      edges: ['Works without a network.', 'Opens the hit at the right place.'],
      insteadOf: 'opening ten files to find one line',
    },
  ),
  product(
    'people-map',
    'Organisation Map',
    'data',
    'account_tree',
    '#a855f7',
    { kind: 'people-map' },
    {
      tagline: 'Who works with whom.',
      about: 'Your organisation by office, team and reporting line on one map.',
      edges: ['Find the right person by what they do.', 'See who is around now.'],
      insteadOf: 'an organisation chart in an old presentation',
    },
  ),
  product(
    'reports',
    'Reports',
    'data',
    'bar_chart',
    '#0ea5e9',
    { kind: 'reports' },
    {
      tagline: 'Figures, put into words.',
      about: 'A short written report from the tables you already keep, every day, week or month.',
      edges: ['It says nothing that your data does not show.', 'One press sends it to the people who need it.'],
      insteadOf: 'a Friday afternoon of copying numbers',
    },
  ),
  product(
    'forms',
    'Forms',
    'build',
    'dynamic_form',
    '#10b981',
    { kind: 'forms' },
    {
      tagline: 'Ask once, get it sorted.',
      about: 'Forms that are filled in on this computer, and whose answers arrive as rows of a table.',
      edges: ['You build it beside the finished form.', 'Answers can start a flow.'],
      insteadOf: 'questions by mail and answers by hand',
    },
  ),
  product(
    'flows',
    'Flows',
    'build',
    'bolt',
    '#8b5cf6',
    { kind: 'flows' },
    {
      tagline: 'Let it run by itself.',
      about: 'Automations that watch your workspace and do the routine steps for you.',
      edges: ['Every run can be read step by step.', 'A step that fails says why, and the others still run.'],
      insteadOf: 'the same ten clicks each Monday',
    },
  ),
  product(
    'build',
    'OmbrixBuild',
    'build',
    'construction',
    '#10b981',
    { kind: 'apps' },
    {
      tagline: 'Make the tool you are missing.',
      about: 'Small applications put together from headings, fields and buttons, without a line of code.',
      edges: ['The columns of a table become its first fields.', 'You try it out while you build it.'],
      insteadOf: 'a wish on a list for the IT department',
    },
  ),
  product(
    'marketplace',
    'Marketplace',
    'build',
    'storefront',
    '#f59e0b',
    { kind: 'marketplace' },
    {
      tagline: 'Start with something good.',
      about: 'Ready-made tables, reports, flows and entries, added to your workspace in one step.',
      edges: ['Everything it adds is yours to change.', 'Nothing is installed, nothing has to be set up.'],
      insteadOf: 'an empty page',
    },
  ),
  product('browser', 'Browser', 'connect', 'public', '#3b82f6', office('browser'), {
    tagline: 'The web, on your desk.',
    about: 'Web pages that stay open beside the work they belong to, signed in where you need them.',
    edges: ['A page keeps its place on the desk.', 'Selected text, links and pictures go to a desk in one step.'],
    insteadOf: 'forty open tabs',
  }),
  product(
    'mail',
    'Mail',
    'connect',
    'mail',
    '#f43f5e',
    { kind: 'mail' },
    {
      tagline: 'Mail that turns into work.',
      about: 'Your mailboxes in one calm list, where a message becomes a task or a desk.',
      edges: ['It shows what waits for an answer.', 'Drafts are written from what is on your desk.'],
      insteadOf: 'an inbox used as a list of tasks',
    },
  ),
  product(
    'inbox',
    'Inbox',
    'connect',
    'inbox',
    '#f59e0b',
    { kind: 'inbox' },
    {
      tagline: 'Everything that wants you.',
      about: 'Requests, mentions and reminders of all your tools in one place, to be sorted once a day.',
      edges: ['One place to look instead of ten.', 'What you put off comes back in time.'],
      insteadOf: 'red badges on every icon',
    },
  ),
  product(
    'api',
    'OmbrixAPI',
    'connect',
    'api',
    '#f59e0b',
    { kind: 'api' },
    {
      tagline: 'Let your other tools in.',
      about: 'A way for your own scripts and agents to read and write your workspace, on this computer only.',
      edges: ['Off until you switch it on.', 'Each program has a key of its own, which you can take back.'],
      insteadOf: 'exporting a file and importing it again',
    },
  ),
  product('chat', 'OmbrixChat', 'connect', 'forum', '#0ea5e9', office('chat'), {
    tagline: 'Talk beside the work.',
    about: 'Conversations that belong to a desk, a team or a person and stay findable.',
    edges: ['A message can point at the very widget it is about.', 'Quiet by default.'],
    insteadOf: 'a channel that scrolls away',
  }),
  product('meet', 'OmbrixCall', 'connect', 'video_call', '#7c3aed', office('meet'), {
    tagline: 'Meet, and keep what was said.',
    about: 'Calls with notes, decisions and tasks that are on the desk when the call ends.',
    edges: ['Transcripts are made on your own computer.', 'Tasks find their owners.'],
    insteadOf: 'minutes that nobody writes',
  }),
  product(
    'organisation',
    'Organisation',
    'ops',
    'apartment',
    '#14b8a6',
    { kind: 'organization' },
    {
      tagline: 'Your company in order.',
      about: 'Members, roles, offices and what each of them may see.',
      edges: ['One place for people and their access.', 'Leaving and joining takes a minute.'],
      insteadOf: 'a spreadsheet of names and passwords',
    },
  ),
  product(
    'vault',
    'OmbrixVault',
    'ops',
    'lock',
    '#64748b',
    { kind: 'vault' },
    {
      tagline: 'Secrets that stay yours.',
      about: 'Passwords and notes, encrypted on this computer and filled in where you need them.',
      edges: ['Nobody but you can read it.', 'It knows which application a password belongs to.'],
      insteadOf: 'a note called passwords',
    },
  ),
  product(
    'sign',
    'OmbrixSign',
    'ops',
    'ombrix:sign',
    '#14b8a6',
    { kind: 'sign' },
    {
      tagline: 'Signed, without the paper.',
      about: 'Agreements that everybody signs on this computer, one after the other, with a record of each step.',
      edges: ['You see who still has to sign.', 'A certificate shows whether a word was changed later.'],
      insteadOf: 'print, sign, scan, send',
    },
  ),
]

export const findProduct = (key: string): SuiteProduct | null => SUITE_PRODUCTS.find((one) => one.key === key) ?? null
export const familyOf = (one: SuiteProduct) => SUITE_FAMILIES.find((family) => family.key === one.group)
