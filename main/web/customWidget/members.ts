// What a custom widget finds in its page, as the model that writes the widget is told it. The frame's own script has exactly these.

/** The members of `ombri`, by name. */
export const OMBRI_MEMBERS: Readonly<Record<string, string>> = {
  getState: 'getState() returns the data saved earlier, {} at first. Changing the returned object saves nothing.',
  setState:
    'setState(object) saves all data of the work widget, replacing what was there. Call it after every change, also while the user is still typing: the page may go away at any time.',
  setTitle: 'setTitle(text) names the work widget on the desk.',
  requestHeight: 'requestHeight(pixels) asks for another height.',
  reportError: 'reportError(message) shows a problem to the user.',
  getInputs:
    'getInputs() returns what the user has wired in or mentioned: a list of {id, kind, title, text, via, table?}, table being {id, columns: [{id, label, type}], rows: [{id, cells}], rowCount, truncated}, its cells keyed by column id. It may be empty.',
  onInput: 'onInput(listener) calls listener(inputs) whenever these change; it returns a function that ends that.',
  geo: 'geo: distance(a, b) in km between {lat, lon} points, project(point, zoom), unproject(x, y, zoom), tileUrl(x, y, z), tilesFor(centre, zoom, width, height) giving [{x, y, z, left, top, url}]; tiles load only with network access.',
  csv: 'csv: parse(text, delimiter) to rows, parseObjects(text, delimiter) to objects by the first row, format(rows, delimiter) to text.',
  fmt: 'fmt, in the user\'s own form: number(n, options), money(n, currency = "GBP"), percent(0.25), date(value, options), duration(minutes).',
  act: 'act(action) asks the desk to do something and resolves to {ok: true} or {ok: false, reason}; it never rejects. Always look at the answer and show the reason. action.kind is one of "add-table-row" {tableId, cells}, "set-cell" {tableId, rowId, cells}, "create-knowledge-entry" {title, body, tags?}, "add-subtask" {title, notes?, dueDate?}, "update-task" {taskId, status?, dueDate?, label?}, "schedule-event" {title, startMs, durationMinutes}, "compose-mail" {to?, subject, body}, "open-url" {url}. Ids come from getInputs() only; "open-url" works only right after a click.',
}

/** The colours of its page, in light and dark, by the name that follows "--ombri-". */
export const THEME_ROLES = {
  bg: { light: '#ffffff', dark: '#1c1917', for: 'the background of the page' },
  fg: { light: '#1c1917', dark: '#e7e5e4', for: 'text' },
  muted: { light: '#78716c', dark: '#a8a29e', for: 'secondary text' },
  border: { light: 'rgba(0,0,0,0.12)', dark: 'rgba(255,255,255,0.12)', for: 'lines and borders' },
  accent: { light: '#6366f1', dark: '#6366f1', for: 'the one thing to press or to see first' },
  surface: { light: 'rgba(0,0,0,0.03)', dark: 'rgba(255,255,255,0.05)', for: 'raised panels' },
} as const
