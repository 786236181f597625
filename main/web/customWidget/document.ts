// The document of a custom widget: the generated code with the theme, the policy and its one way to the desk in front.
import bridge from './frameBridge.js?raw'
import { THEME_ROLES } from './members.ts'

export interface WidgetDocument {
  code: string
  state?: Readonly<Record<string, unknown>>
  /** Requests, pictures and media from https addresses. */
  net?: boolean
  dark?: boolean
  /** The colour that widgets have around it, "#rrggbb", where it is not that of the plain schemes. */
  ground?: string
  /** Desk data wired into the widget; the frame takes it as it is. */
  inputs?: readonly unknown[]
}

export function cspFor(net: boolean): string {
  const web = net ? ' https:' : ''
  return [
    "default-src 'none'",
    "script-src 'unsafe-inline' 'unsafe-eval'",
    "style-src 'unsafe-inline'",
    'font-src data:',
    `img-src data: blob:${web}`,
    `media-src data: blob:${web}`,
    `connect-src ${net ? 'https:' : "'none'"}`,
    'worker-src blob:',
    'child-src blob:',
    "frame-src 'none'",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ')
}

const FONT = '13px/1.5 system-ui,-apple-system,"Segoe UI",Roboto,sans-serif'

export function themeStyle(dark: boolean, ground = ''): string {
  const scheme = dark ? 'dark' : 'light'
  const colours = Object.entries(THEME_ROLES).map(
    ([name, role]) => `--ombri-${name}:${name === 'bg' && /^#[\da-f]{6}$/i.test(ground) ? ground : role[scheme]}`,
  )
  return `<style>:root{color-scheme:${scheme};${colours.join(';')}}html{margin:0;padding:0}*,*::before,*::after{box-sizing:border-box}body{margin:0;padding:12px;background:var(--ombri-bg);color:var(--ombri-fg);font:${FONT}}::selection{background:var(--ombri-accent);color:#fff}</style>`
}

/** JSON that cannot end the script element it stands in. */
function inline(value: unknown, otherwise: string): string {
  try {
    return (JSON.stringify(value) ?? otherwise).replaceAll('<', '\\u003c')
  } catch {
    return otherwise
  }
}

const SCRIPT = bridge.slice(bridge.indexOf(';(') + 1).trim()
export const bridgeScript = (state: string, inputs: string): string => `<script>(${SCRIPT})(${state}, ${inputs})</script>`

/** The end of the first such opening tag that is markup, and not a word in a comment or a script. */
function afterTag(code: string, name: 'head' | 'html'): number {
  const skipped = /<!--[\s\S]*?(?:-->|$)|<(script|style|textarea|title)\b[\s\S]*?(?:<\/\1\s*>|$)|<(head|html)(?:\s[^>]*)?>/gi
  for (const found of code.matchAll(skipped)) if (found[2]?.toLowerCase() === name) return found.index + found[0].length
  return -1
}

export function composeCustomWidgetDocument({ code, state, net = false, dark = false, ground, inputs = [] }: WidgetDocument): string {
  const preamble = [
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${cspFor(net)}">`,
    '<meta name="viewport" content="width=device-width, initial-scale=1">',
    themeStyle(dark, ground),
    bridgeScript(inline(state ?? {}, '{}'), inline(inputs, '[]')),
  ].join('')
  const own = code.trim()
  const head = afterTag(own, 'head')
  if (head >= 0) return own.slice(0, head) + preamble + own.slice(head)
  const html = afterTag(own, 'html')
  if (html >= 0) return `${own.slice(0, html)}<head>${preamble}</head>${own.slice(html)}`
  return `<!doctype html><html><head>${preamble}</head><body>${own}</body></html>`
}

/**
 * Keeps a process ready for a widget and becomes that widget's page when it is given one, which spares the browser a navigation.
 */
export const EMPTY_PAGE = `<!doctype html><body style='font:${FONT}'><script>
addEventListener('message', function take({ source, data }) {
  if (source !== parent || data?.__ombriHost !== 1 || data.type !== 'page') return
  removeEventListener('message', take)
  const begin = () => {
    clearTimeout(late)
    document.open()
    document.write(data.payload)
    document.close()
  }
  // Until it has been laid out in its place, a page that draws by its size would find none.
  const late = innerWidth ? 0 : setTimeout(begin, 300)
  if (innerWidth) begin()
  else addEventListener('resize', begin)
})
// The first layout of a process, with its fonts, takes far longer than every later one.
document.body.innerHTML = '<h2>Aa</h2><b>1</b><button>Aa</button><input>'
document.body.offsetHeight
document.body.textContent = ''
parent.postMessage({ __ombri: 1, type: 'empty' }, '*')
</script>`
