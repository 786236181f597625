// Equations of Word as a line of text, the way people type them.
import { at, childOf, childrenOf, textOf, type Xml } from '../package.ts'

const grouped = (text: string) => ([...text].length > 1 ? `(${text})` : text)

export function equationText(node: Xml): string {
  const part = (name: string) => {
    const inner = childOf(node, name)
    return inner ? equationText(inner) : ''
  }
  const raised = (name: string, sign: string) => (part(name) ? sign + grouped(part(name)) : '')
  const sign = (name: string, usual: string) => at(node, `${node.name}Pr`, name)?.attribs['m:val'] ?? usual
  switch (node.name) {
    case 'm:t':
      return textOf(node)
    case 'm:f':
      return `${grouped(part('m:num'))}/${grouped(part('m:den'))}`
    case 'm:sSup':
    case 'm:sSub':
    case 'm:sSubSup':
      return part('m:e') + raised('m:sub', '_') + raised('m:sup', '^')
    case 'm:rad':
      return `${part('m:deg')}√${grouped(part('m:e'))}`
    case 'm:nary':
      return `${sign('m:chr', '∫')}${raised('m:sub', '_')}${raised('m:sup', '^')} ${part('m:e')}`
    case 'm:d': {
      const inside = childrenOf(node).filter(({ name }) => name === 'm:e')
      return sign('m:begChr', '(') + inside.map(equationText).join(sign('m:sepChr', '|')) + sign('m:endChr', ')')
    }
    default:
      return childrenOf(node).map(equationText).join('')
  }
}
