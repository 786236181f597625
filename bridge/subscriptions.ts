// Subscriptions that do more than pass an event on.
import { event, type Link } from './family.ts'

export const showWhatsNew = event<[]>('app:show-whats-new')
export const showTerms = event<[]>('app:show-terms')
export const widgetsChanged = event<[{ taskIds: string[] }]>('widgets:externalChange')

/** Two channels of the application menu behind one subscription. */
export const onMenuEvent =
  (link: Link) =>
  (run: (chosen: 'show-whats-new' | 'show-terms') => void): (() => void) => {
    const removers = [link.on(showWhatsNew.event, () => run('show-whats-new')), link.on(showTerms.event, () => run('show-terms'))]
    return () => {
      for (const remove of removers) remove()
    }
  }

export const onExternalChange =
  (link: Link) =>
  (run: (taskIds: string[]) => void): (() => void) =>
    link.on(widgetsChanged.event, (change) => run((change as { taskIds?: string[] } | undefined)?.taskIds ?? []))
