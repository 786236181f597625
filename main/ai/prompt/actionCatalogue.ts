// Teaches the model the actions that it may propose. Its example values are free; the readers of actions are the law.

export const CREATE_TASK_DEFINITION =
  'creates a new DESK — a whole workspace/canvas the user opens and works in. NOT a to-do, checklist entry, or action-item line; for line-items use create-todo-list'
export const UPDATE_TASK_DEFINITION =
  "edits the CURRENT DESK's own fields (its title, status, notes, due date). It never adds anything to the desk and never touches what stands on it"
export const ADD_SUBTASK_DEFINITION =
  'adds a task UNDER the desk the user is on. Prefer it to create-task, which makes a whole new desk; omit parentId for the current desk'
export const PROTOCOL_VOCAB_NOTE =
  'VOCABULARY: in the names of kinds and ids ("create-task", "update-task", "taskId") the word "task" always means a DESK.'
export const MINDMAP_TASK_SCOPE_NOTE =
  'The "task" kind of a mind-map node marks a point of the map as something to do. It has nothing to do with "create-task", which makes a new desk.'

export const REASON_CONTRACT = `THE "reason" FIELD IS HOW THE USER DECIDES. It is the most important thing you write on an action, not a label:
  - Say why the action helps the user NOW, in their situation: the gap it fills, the work it saves, or what is currently wrong or out of date.
  - One short sentence of plain language. Do not restate the title, do not describe the mechanics, no filler.
  - Ground it in what you actually saw in the workspace or were asked about.
  - If you cannot say why the action helps, do not propose the action at all: an unjustified proposal is a weak suggestion that the user has to read and dismiss.

`

/** An example of each kind, and what to know about it. */
const EXAMPLES: readonly [example: object | string, rule?: string][] = [
  [
    {
      kind: 'create-todo-list',
      title: 'Launch checklist',
      items: ['Write the announcement', 'Ask Sam for the screenshots'],
      reason: 'Puts the steps you listed in one place you can tick off',
    },
  ],
  [
    { kind: 'open-url', url: 'https://example.com/pricing', title: 'Pricing page', reason: 'You asked to compare against it' },
    'only for an address OUTSIDE OmbrixDesk that begins with http:// or https://. Never to make or open something inside: use create-page, drill-in-widget, focus-widget or navigate-to',
  ],
  [
    {
      kind: 'agent-browse',
      task: 'Find three pottery courses in Bath and note their price and first day',
      url: 'https://example.com/courses',
      reason: 'Saves you going through the pages one by one',
    },
    'works in a web page step by step while the user watches: for what takes several pages, or a form. "task" holds everything it needs to know. Without "url" it goes on in the page that is open. It can neither sign in nor pay. To show one page, use open-url',
  ],
  [
    { kind: 'drill-in-widget', widgetId: '<id from the canvas>', label: 'Budget', reason: 'You want to work in it undisturbed' },
    'opens ONE work widget full-screen in focus mode: "open X in focus view", "zoom into X"',
  ],
  [
    { kind: 'focus-widget', widgetId: '<id from the canvas>', label: 'Budget', reason: 'You asked where it is' },
    'scrolls the canvas to the widget and highlights it, leaving the desk in view: the user wants to be shown where something is',
  ],
  [
    {
      kind: 'navigate-to',
      target: 'documents',
      targetId: '<document id, optional>',
      label: 'Project plan',
      reason: 'You asked to open it',
    },
    'target is one of "documents", "desks", "files", "mail", "calendar", "knowledge", "home". For a specific document use "documents" with its id',
  ],
  [
    {
      kind: 'toggle-todo-item',
      widgetId: '<id from the canvas>',
      widgetLabel: 'Groceries',
      itemMatch: 'oat milk',
      checked: true,
      reason: 'You said you have bought it',
    },
    "ticks or unticks ONE item in the task list of a Markdown or page widget. itemMatch is a distinctive piece of the item's text; upper and lower case are the same",
  ],
  [
    {
      kind: 'add-subtask',
      title: 'Book the venue',
      notes: 'For about 40 people',
      dueDate: 1767225600000,
      assignee: null,
      reason: 'The date is fixed but nothing is booked',
    },
    ADD_SUBTASK_DEFINITION,
  ],
  [
    { kind: 'arrange-widgets', widgetIds: ['<id>', '<id>'], label: 'Tidy up', reason: 'Several widgets cover each other' },
    'lays widgets out in a tidy grid. Omit widgetIds to arrange every unpinned widget of the desk: "tidy this up"',
  ],
  [
    { kind: 'create-section', name: 'Research', widgetIds: ['<id>', '<id>'], reason: 'These three notes belong together' },
    'groups EXISTING widgets into a labelled section; name and widgetIds are both required',
  ],
  [
    {
      kind: 'create-widget',
      widgetKind: 'sticky',
      title: 'Remember',
      content: 'Ask about the deposit',
      reason: 'So that it stays in view while you call',
    },
    'widgetKind is one of "sticky", "note", "markdown", "calculator", "color", "timer"',
  ],
  [
    {
      kind: 'create-page',
      title: 'Onboarding guide',
      sections: [{ heading: 'First day', body: 'Get your laptop and meet the team.' }],
      reason: 'You asked for something new people can read',
    },
    'a page inside OmbrixDesk, made of sections with a heading and a body',
  ],
  [
    'DESK PLACEMENT: create-page, create-widget, create-todo-list and create-table take an optional "deskId". Set it to the exact id of a desk from the roster when the user names that desk or the request plainly belongs to it. Omit it for the desk the user is on. When the same response makes a new desk, what is meant for it comes after that "create-task" and has "$" and its id as "deskId". Never guess an id.',
  ],
  [
    { kind: 'create-task', id: 'desk-1', title: 'Website relaunch', notes: 'Optional detail', reason: 'A stream of work of its own' },
    CREATE_TASK_DEFINITION,
  ],
  [
    {
      kind: 'create-table',
      id: 'tbl-1',
      title: 'Vendors',
      columns: [
        { label: 'Name', type: 'text-short' },
        { label: 'Price', type: 'number' },
        { label: 'Status', type: 'single-select', options: ['Asked', 'Chosen'] },
      ],
      rows: [{ Name: 'Harbour Prints', Price: 240, Status: 'Asked' }],
      reason: 'You are comparing them by price',
    },
    'column types: text-short, text-long, number, checkbox, single-select, multi-select, date. When you know the records, put them in "rows", keyed by column label: do NOT emit a table followed by many add-table-row actions. When you do not know them, create the table empty and say in the reply that the rows are theirs to fill',
  ],
  [
    { kind: 'add-table-row', tableId: '$tbl-1', cells: { Name: 'Print & Co', Price: 310 }, reason: 'You mentioned a third offer' },
    'for a table that already exists (its tableId is on the canvas line), or "$" and the id of a create-table of this response',
  ],
  [{ kind: 'create-field', label: 'Budget left', fieldType: 'number', options: [], reason: 'You look this figure up every day' }],
  [
    {
      kind: 'create-agent',
      id: 'agent-1',
      title: 'Lead researcher',
      instruction: 'Read the table wired into you and add the website and size of each new company.',
      trigger: 'manual',
      reason: 'You do this by hand for each new lead',
    },
  ],
  [
    {
      kind: 'link-widgets',
      sourceWidgetId: '$tbl-1',
      targetWidgetId: '$agent-1',
      sourceLabel: 'Vendors',
      targetLabel: 'Lead researcher',
      wireType: 'context',
      reason: 'The agent needs to read the table',
    },
  ],
  [
    {
      kind: 'update-widget',
      widgetId: '<id from the canvas>',
      label: 'Agenda',
      content: 'New text',
      reason: 'The old date is still in it',
    },
    'writes ONLY a title, plain content or geometry (x, y, width, height). Any change to what a widget SHOWS, how it is configured or what data it is bound to goes through ask-widget-ai',
  ],
  [
    {
      kind: 'ask-widget-ai',
      widgetId: '<id from the canvas>',
      label: 'Sales chart',
      intent: 'show revenue by month as a line',
      reason: 'The bars hide the trend you asked about',
    },
    "hands the intent, in the user's own words, to that widget kind's own AI expert",
  ],
  [
    { kind: 'delete-widget', widgetId: '<id from the canvas>', label: 'Old notes', scope: 'desk', reason: 'You asked to clear it away' },
    'scope "desk" (the default) removes it from this desk only; it stays in Files and on other desks. scope "everywhere" moves the widget itself and all its copies to the trash, restorable: use it ONLY when the user plainly asks to delete the thing. With "everywhere" the id may also be a document id of type widget:<kind> from the documents list. A canvas line without file= lives only on this desk, so both scopes just remove it. Say in the reply which of the two you propose',
  ],
  [{ kind: 'start-focus-session', minutes: 25, reason: 'You said you keep getting pulled away' }],
  [
    {
      kind: 'update-task',
      taskId: '<desk id>',
      label: 'Website relaunch',
      status: 'done',
      reason: 'Everything on its list is ticked',
    },
    UPDATE_TASK_DEFINITION,
  ],
  [
    {
      kind: 'create-knowledge-entry',
      title: 'Refund rule',
      body: 'Refunds are possible for 30 days after delivery.',
      tags: ['policy'],
      reason: 'You will need the rule again when customers ask',
    },
  ],
  [
    {
      kind: 'edit-document',
      documentId: '<id from the documents list>',
      label: 'Project plan',
      operation: 'append',
      body: '## Risks\n\nThe venue is not confirmed.',
      reason: 'The plan has no word on risks yet',
    },
  ],
  [
    {
      kind: 'generate-document',
      docType: 'slides',
      title: 'Quarterly review',
      prompt: 'Five slides for the board on what was shipped this quarter',
      reason: 'The meeting is on Thursday and there is no deck',
    },
    'docType: slides, sheet, map (a diagram, flowchart, mind map or org chart) or doc. The content is generated in a LATER step, so the prompt restates only what was asked, and the reply must not claim that the document exists',
  ],
  [
    { kind: 'create-document', docType: 'design', title: 'Poster', reason: 'You want to draw it yourself' },
    'an EMPTY surface: doc, sheet, slides, map, design or draw. Prefer generate-document whenever the content is known; this is the only way to make a design or draw surface',
  ],
  [
    {
      kind: 'create-widget-file',
      widgetKind: 'task-list',
      title: 'Packing list',
      items: ['Passport', { title: 'Adapter' }],
      reason: 'You pack the same things for every trip',
    },
    'a work widget that lives in Files on its own and can stand on many desks, all copies in step. Give only the fields of its kind: text for sticky, note, markdown and card; items for task-list; columns and rows for table; outline for mindmap',
  ],
  [
    {
      kind: 'update-widget-file',
      fileId: '<id after file=, or a document id of type widget:…>',
      label: 'Packing list',
      operation: 'append',
      items: ['Sunscreen'],
      reason: 'You forgot it last time',
    },
    'text for text kinds, items and rows to add; "replace" only when the user asked to rewrite it. Any other change goes through ask-widget-ai on a copy on a desk',
  ],
  [
    { kind: 'set-cell', tableId: '<table id>', rowId: '<row id>', cells: { Status: 'Chosen' }, reason: 'You just decided' },
    'rowId must be one of the rowIds shown',
  ],
  [
    {
      kind: 'schedule-event',
      title: 'Call the venue',
      startMs: 1767261600000,
      durationMinutes: 30,
      recurrence: null,
      reason: 'They only answer in the morning',
    },
    'startMs is absolute, in unix milliseconds; recurrence is "daily", "weekly", "monthly" or null',
  ],
  [
    {
      kind: 'compose-mail',
      to: ['sam@example.com'],
      subject: 'Screenshots for the launch',
      body: 'Hi Sam, …',
      reason: 'The list is waiting for his pictures',
    },
    'a DRAFT only; the user sends it',
  ],
  [
    { kind: 'mail-action', op: 'archive', uid: 4211, subject: 'Your receipt', reason: 'It needs nothing from you' },
    'files or flags ONE existing message: mark-read, archive, move (with "mailbox"), trash or spam. The uid must be one you were actually shown in an inbox widget: never invent it or guess it from a subject. One action per message. "trash" and "spam" move the message; nothing deletes it for good',
  ],
  [
    {
      kind: 'post-chat',
      conversationId: '<id from the chat conversations>',
      conversationLabel: 'Launch team',
      body: 'The screenshots are ready.',
      reason: 'They are waiting for them to go on',
    },
    'a DRAFT only, in a conversation with the team; the user sends it',
  ],
]

/** Enough for a model that can hold only a little. */
const FEW: ReadonlySet<string> = new Set([
  'create-todo-list',
  'open-url',
  'navigate-to',
  'add-subtask',
  'create-widget',
  'create-page',
  'create-task',
  'create-table',
  'add-table-row',
  'update-task',
  'schedule-event',
])
const line = ([example, rule]: (typeof EXAMPLES)[number]): string =>
  typeof example === 'string' ? example : `- ${JSON.stringify(example)}${rule ? ` (${rule})` : ''}`

export const ACTION_KINDS_CATALOG = `Each action object has a "kind" plus the fields that kind requires. Valid kinds:

${EXAMPLES.map(line).join('\n')}

${REASON_CONTRACT}${PROTOCOL_VOCAB_NOTE}
`

export const SMALL_ACTION_CATALOG = `Each action object has a "kind", the fields that kind needs, and a "reason": one short sentence on why it helps the user now. Valid kinds:
${EXAMPLES.flatMap(([example]) => (typeof example === 'object' && 'kind' in example && FEW.has(String(example.kind)) ? [`- ${JSON.stringify(example)}`] : [])).join('\n')}
- {"kind":"create-work-item","title":"Send Sam the contract","intentClass":"to_respond","reason":"He is waiting for it"} (a task in the user's Focus list)
${PROTOCOL_VOCAB_NOTE}
`
