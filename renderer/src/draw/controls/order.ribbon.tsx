// Order, alignment and groups of what is selected.
import { BarGroup } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { DrawCommandButton } from '../shell/controls.tsx'

const GROUPS: readonly (readonly [string, readonly string[]])[] = [
  ['Order', ['object.arrange.front', 'object.arrange.forward', 'object.arrange.backward', 'object.arrange.back']],
  [
    'Align',
    [
      ...['object.align.left', 'object.align.center', 'object.align.right'],
      ...['object.align.top', 'object.align.middle', 'object.align.bottom'],
    ],
  ],
  ['Distribute', ['object.distributeSpacing.h', 'object.distributeSpacing.v']],
  ['Groups', ['object.group', 'object.ungroup']],
]
const ALIGN_LABELS: Readonly<Record<string, string>> = {
  left: 'left',
  center: 'centre',
  right: 'right',
  top: 'top',
  middle: 'middle',
  bottom: 'bottom',
}
const labelOf = (id: string): string | undefined => {
  const edge = /^object\.align\.(\w+)$/.exec(id)?.[1]
  return edge && `Align ${ALIGN_LABELS[edge]}`
}

const Order = ({ editor }: { editor: DrawEditor }) =>
  GROUPS.map(([label, ids]) => (
    <BarGroup key={label} label={label}>
      {ids.map((id) => {
        const own = labelOf(id)
        return <DrawCommandButton key={id} editor={editor} id={id} {...(own && { label: own })} />
      })}
    </BarGroup>
  ))
export default { id: 'order', tab: 'arrange', order: 0, render: (editor) => <Order editor={editor} /> } satisfies DrawRibbonGroup
