// A picture reads no fonts from the page that shows it: those that its texts are set in are written into it.
import { fontName } from '../../editorKit/index.ts'

function* fontRules(rules: CSSRuleList): Generator<CSSFontFaceRule> {
  for (const rule of rules) {
    if (rule instanceof CSSFontFaceRule) yield rule
    else if (rule instanceof CSSGroupingRule) yield* fontRules(rule.cssRules)
  }
}
async function asData(address: string): Promise<string> {
  const blob = await (await fetch(address)).blob()
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result))
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(blob)
  })
}
async function faceOf(rule: CSSFontFaceRule): Promise<string> {
  const address = /url\("?([^")]+)"?\)/.exec(rule.style.getPropertyValue('src'))?.[1]
  if (!address) return ''
  const data = await asData(new URL(address, rule.parentStyleSheet?.href ?? document.baseURI).href)
  return rule.cssText.replace(/url\("?[^")]+"?\)/, () => `url("${data}")`)
}

export async function withFonts(svg: string): Promise<string> {
  const families = new Set(
    [...svg.matchAll(/font-family="([^"]+)"/g)].map((match) => fontName((match[1] as string).replaceAll('&quot;', '"'))),
  )
  if (!families.size) return svg
  const rules = [...document.styleSheets].flatMap((sheet) => {
    try {
      return [...fontRules(sheet.cssRules)]
    } catch {
      // A sheet from elsewhere does not show its rules.
      return []
    }
  })
  const wanted = rules.filter((rule) => families.has(fontName(rule.style.getPropertyValue('font-family'))))
  const faces = await Promise.all(
    wanted.map((rule) =>
      faceOf(rule).catch((error) => {
        console.error('[draw] a font could not be put into a picture', error)
        return ''
      }),
    ),
  )
  return svg.replace(/>/, () => `><style>${faces.join('').replaceAll('<', '')}</style>`)
}
