// With the colours of a high-contrast system no shadow is drawn, and shadows are the edges of everything here. Each rule with one gets a
// twin with an outline.

const RAISED = /var\(--shadow-|\b1(?:\.5)?px\b|\b0 0 0 2px\b/
const CHOSEN = /--accent/

/** Works on a copy of the style sheets' own selectors, so that a new component needs to know nothing of it. */
export function outlineFor(boxShadow: string): string | null {
  if (CHOSEN.test(boxShadow)) return '2px solid Highlight'
  return RAISED.test(boxShadow) ? '1px solid ButtonBorder' : null
}

function* styleRules(rules: CSSRuleList): Generator<CSSStyleRule> {
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule) yield rule
    else if (rule instanceof CSSMediaRule && matchMedia(rule.conditionText).matches) yield* styleRules(rule.cssRules)
  }
}

function twinsOf(sheet: CSSStyleSheet): string[] {
  const twins: string[] = []
  for (const { selectorText, style } of styleRules(sheet.cssRules)) {
    const outline = outlineFor(style.getPropertyValue('box-shadow'))
    if (outline) twins.push(`${selectorText} { outline: ${outline}; outline-offset: -1px }`)
  }
  return twins
}

/** In a layer of its own, since an outline that a component draws itself, such as the ring of the focus, is worth more. */
export function outlineShadows(): () => void {
  const wanted = matchMedia('(forced-colors: active)')
  const own = new CSSStyleSheet()
  const known = new Set<CSSStyleSheet>()
  const add = () => {
    if (!wanted.matches) return
    for (const sheet of document.styleSheets) {
      if (known.has(sheet)) continue
      known.add(sheet)
      try {
        own.insertRule(`@media (forced-colors: active) { @layer outlines { ${twinsOf(sheet).join('\n')} } }`, own.cssRules.length)
      } catch (error) {
        // Not loaded yet: it comes again with its "load".
        known.delete(sheet)
        console.debug('[styles] a sheet cannot be read yet', error)
      }
    }
  }
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, own]
  add()
  // Screens bring their styles with them when they are first opened.
  document.head.addEventListener('load', add, true)
  const observer = new MutationObserver(add)
  observer.observe(document.head, { childList: true })
  wanted.addEventListener('change', add)
  return () => {
    observer.disconnect()
    document.head.removeEventListener('load', add, true)
    wanted.removeEventListener('change', add)
  }
}
