// Where the selection lies and how large it is.
import { BarGroup } from '../../editorKit/index.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { TransformFields } from './TransformFields.tsx'

export default {
  id: 'place',
  tab: 'home',
  order: 10,
  render: (editor) => (
    <>
      <hr />
      <BarGroup label="Transform" readOnlySafe>
        <TransformFields editor={editor} />
      </BarGroup>
    </>
  ),
} satisfies DrawRibbonGroup
