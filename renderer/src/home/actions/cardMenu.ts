// The menu of a card.
import { MENU } from '../../../../shared/commands.ts'
import { type ContextMenuItem, composeMenuGroups } from '../../lib/menu/items.ts'
import type { HomeSize } from '../types.ts'

export interface HomeCardMenu {
  open?: () => unknown
  chooseAnother?: () => unknown
  sizes?: { options: readonly { size: HomeSize; label: string }[]; current: HomeSize; set: (size: HomeSize) => unknown }
  askAssist?: () => unknown
  remove: () => unknown
  removeLabel: string
}

export function buildHomeCardMenu({ open, chooseAnother, sizes, askAssist, remove, removeLabel }: HomeCardMenu): ContextMenuItem[] {
  const id = (name: string) => `home-card-menu-${name}`
  const sizeRows = sizes?.options.map(({ size, label }) => ({
    label,
    checked: size === sizes.current,
    testid: id(`size-${size}`),
    onClick: () => sizes.set(size),
  }))
  return composeMenuGroups({
    object: [
      ...(open ? [{ ...MENU.open, testid: id('open'), onClick: open }] : []),
      ...(chooseAnother ? [{ label: 'Choose another…', icon: 'swap_horiz', testid: id('choose'), onClick: chooseAnother }] : []),
      ...(sizeRows && sizeRows.length > 1 ? [{ label: 'Size', icon: 'aspect_ratio', testid: id('size'), children: sizeRows }] : []),
    ],
    ombrix: askAssist ? [{ label: MENU.askAssist.label, icon: 'auto_awesome', testid: id('ask'), onClick: askAssist }] : [],
    destructive: [{ label: removeLabel, icon: 'close', danger: false, testid: id('remove'), onClick: remove }],
  })
}
