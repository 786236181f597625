// "Lay out a text": in the menus and the tool rail.
import { READ_ONLY_REASON } from '../../editorKit/index.ts'
import type { DesignAddition } from '../editor/additions.ts'
import { RedesignDialog } from './RedesignDialog.tsx'

/**
 * The key under dialogs is the name that both openDialog calls pass, one from the command and one
 * from the rail button, so a new name has to be given in all three places.
 */
export const addition: DesignAddition = {
  dialogs: { redesign: RedesignDialog },
  commands: (session) => [
    {
      id: 'ds-redesign',
      label: 'Lay out a text in five looks…',
      barLabel: 'Lay out a text',
      group: 'Layout',
      icon: 'newspaper',
      keywords: 'redesign pour publication wizard template magazine newsletter',
      // A function, as is the reason below, so that readOnly is read at each call and not once
      // when the commands are built.
      enabled: () => !session.readOnly,
      reason: () => (session.readOnly ? READ_ONLY_REASON : undefined),
      run: () => session.openDialog('redesign'),
    },
  ],
  menus: { layout: [null, 'redesign'] },
  railItems: [
    {
      id: 'redesign',
      label: 'Lay out a text in five looks',
      icon: 'newspaper',
      order: 3,
      kind: 'action',
      group: 1,
      dialog: true,
      onSelect: ({ session }) => session.openDialog('redesign'),
    },
  ],
}
