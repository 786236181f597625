// Shapes made of shapes: united and cut, or kept together as one compound path.
import { BarGroup } from '../../editorKit/index.ts'
import { PATHFINDER_COMMANDS } from '../commands/pathfinder.commands.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { DrawCommandButton } from '../shell/controls.tsx'

export default {
  id: 'pathfinder',
  tab: 'path',
  order: 10,
  render: (editor) => (
    <>
      <hr />
      <BarGroup label="Pathfinder">
        {PATHFINDER_COMMANDS.map((id) => (
          <DrawCommandButton key={id} editor={editor} id={id} />
        ))}
      </BarGroup>
      <hr />
      <BarGroup label="Compound path">
        <DrawCommandButton editor={editor} id="object.compound.make" icon="join" label="Make compound path" />
        <DrawCommandButton editor={editor} id="object.compound.release" icon="call_split" label="Release compound path" />
      </BarGroup>
    </>
  ),
} satisfies DrawRibbonGroup
