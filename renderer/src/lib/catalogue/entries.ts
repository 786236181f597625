// How the application's own products, tools, places and actions are called and pictured, wherever they show.

export interface CatalogEntry {
  /** The key of a picture in `assets.ts`. */
  asset: string
  /** The icon shown without a picture. */
  fallback: string
  label: string
}

const entry = (asset: string, fallback: string, label: string): CatalogEntry => ({ asset, fallback, label })
type Catalogue = Readonly<Record<string, CatalogEntry>>

export const APPS: Catalogue = {
  ombridesk: entry('apps/ombrixdesk', 'desktop_windows', 'OmbrixDesk'),
  zuderuvoze: entry('apps/ombrixbrain', 'neurology', 'OmbrixBrain'),
  assist: entry('apps/ombrixassist', 'auto_awesome', 'OmbrixAssist'),
  docs: entry('apps/ombrixwrite', 'description', 'OmbrixWrite'),
  sheets: entry('apps/ombrixcells', 'table_chart', 'OmbrixCells'),
  slides: entry('apps/ombrixdeck', 'slideshow', 'OmbrixDeck'),
  diagrams: entry('apps/ombrixdiagrams', 'account_tree', 'OmbrixDiagrams'),
  design: entry('apps/ombrixdesign', 'ombrix:design', 'OmbrixDesign'),
  draw: entry('apps/ombrixdraw', 'brush', 'OmbrixDraw'),
  meet: entry('apps/ombrixcall', 'video_call', 'OmbrixCall'),
  chat: entry('apps/ombrixchat', 'forum', 'OmbrixChat'),
  vault: entry('apps/ombrixvault', 'lock', 'OmbrixVault'),
  sign: entry('apps/ombrixsign', 'ombrix:sign', 'OmbrixSign'),
  files: entry('apps/files', 'folder', 'Files'),
  browser: entry('apps/browser', 'public', 'Browser'),
  mail: entry('apps/mail', 'mail', 'Mail'),
  inbox: entry('apps/inbox', 'inbox', 'Inbox'),
  calendar: entry('apps/calendar', 'calendar_month', 'Calendar'),
}

export const TOOLS: Catalogue = {
  forms: entry('tools/forms', 'dynamic_form', 'Forms'),
  projects: entry('tools/projects', 'account_tree', 'Projects'),
  collaborations: entry('tools/collaborations', 'groups', 'Collaborations'),
  shared: entry('tools/shared-with-me', 'folder_shared', 'Shared with me'),
  search: entry('tools/search', 'search', 'Search'),
  'all-tasks': entry('tools/all-tasks', 'checklist', 'All Tasks'),
  organisation: entry('tools/organisation', 'apartment', 'Organisation'),
  flows: entry('tools/flows', 'bolt', 'Flows'),
  'people-map': entry('tools/people-map', 'account_tree', 'People Map'),
}

export const PLACES: Catalogue = {
  'new-desk': entry('places/new-desk', 'add_box', 'New desk'),
  templates: entry('places/templates', 'ombrix:templates', 'Templates'),
  'all-desks': entry('places/all-desks', 'checklist', 'All desks'),
  recent: entry('places/recent', 'schedule', 'Recent'),
  'manage-organisation': entry('places/manage-organisation', 'apartment', 'Manage organisation'),
  'import-file': entry('places/import-file', 'upload_file', 'Import a file'),
  'import-widget-file': entry('places/import-widget-file', 'widgets', 'Import a work widget file'),
}

/** The suite's families of products. */
export const PRODUCTS: Catalogue = {
  office: entry('products/office', 'edit_document', 'OmbrixOffice'),
  work: entry('products/work', 'work', 'OmbrixWork'),
  ai: entry('products/ai', 'auto_awesome', 'OmbrixAI'),
  data: entry('products/data', 'insights', 'OmbrixData'),
  build: entry('products/build', 'construction', 'OmbrixBuild'),
  connect: entry('products/connect', 'hub', 'OmbrixConnect'),
  ops: entry('products/ops', 'monitoring', 'OmbrixOps'),
}

export const ACTIONS: Catalogue = {
  discover: entry('actions/discover', 'ombrix:discover', 'Discover'),
  'new-desk': entry('actions/new-desk', 'add_box', 'New desk'),
  'focus-timer': entry('actions/focus-timer', 'timer', 'Focus timer'),
  transcribe: entry('actions/transcribe', 'ombrix:mic', 'Transcribe'),
}
