// Words that Word keeps out of sight stay out of the text, and so do paragraphs that hold nothing else.
import { DomUtils } from 'htmlparser2'
import { childOf, childrenOf, first, textOf, type Xml } from '../package.ts'

/** The properties of words that a paragraph or run has from its style, the nearest first. */
type PropertiesOf = (style: string | undefined) => readonly (Xml | undefined)[]

/** Without them a field would begin and never end. */
const FRAMEWORK = /^w:(?:rPr|fldChar|instrText|commentReference)$/
const SHOWN = ['w:t', 'w:drawing', 'w:pict', 'w:object', 'w:sym', 'w:footnoteReference', 'w:endnoteReference', 'm:t']

function isHidden(properties: readonly (Xml | undefined)[]): boolean {
  const said = properties.map((one) => childOf(one, 'w:vanish')).find((one) => one)
  return !!said && !/^(?:0|false|off)$/.test(said.attribs['w:val'] ?? '')
}

const styleOf = (properties: Xml | undefined, name: string) => childOf(properties, name)?.attribs['w:val']
const showsSomething = (node: Xml) =>
  SHOWN.some((name) => {
    const shown = first(node, name)
    return shown && (name !== 'w:t' || textOf(shown) !== '')
  })

/** Returns how many stretches of hidden text there were. */
export function leaveOutHidden(root: Xml, propertiesOf: PropertiesOf): number {
  let stretches = 0
  let wasHidden = false

  const visitRun = (run: Xml, ofParagraph: readonly (Xml | undefined)[]) => {
    if (!showsSomething(run)) return
    const own = childOf(run, 'w:rPr')
    const hidden = isHidden([own, ...propertiesOf(styleOf(own, 'w:rStyle')), ...ofParagraph])
    if (hidden) {
      if (!wasHidden) stretches++
      run.children = run.children.filter((child) => 'name' in child && FRAMEWORK.test(child.name))
    }
    wasHidden = hidden
  }

  const visit = (node: Xml, ofParagraph: readonly (Xml | undefined)[]): void => {
    if (node.name === 'w:r') visitRun(node, ofParagraph)
    const properties = node.name === 'w:p' ? childOf(node, 'w:pPr') : undefined
    const inherited = node.name === 'w:p' ? propertiesOf(styleOf(properties, 'w:pStyle')) : ofParagraph
    for (const child of childrenOf(node)) visit(child, inherited)
    if (node.name !== 'w:p' || !isHidden([childOf(properties, 'w:rPr'), ...inherited]) || showsSomething(node)) return
    // A cell has to hold at least one.
    const isLast = node.parent && 'name' in node.parent && node.parent.name === 'w:tc' && childrenOf(node.parent).at(-1) === node
    if (!isLast) DomUtils.removeElement(node)
  }
  visit(root, [])
  return stretches
}
