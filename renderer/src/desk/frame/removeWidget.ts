// What the button and the key that take a widget away do.
import { widgetById } from '../../lib/stores/widgets.ts'
import { removeOrDeleteWidget } from '../../lib/widgetRemoval/removeWidgets.ts'
import { tellNotSaved } from './moveWidgets.ts'
import { confirmRemoveSection } from './sectionActions.ts'

export async function removeWidget(id: string): Promise<void> {
  const widget = widgetById(id)
  if (widget?.kind === 'section') return confirmRemoveSection(id)
  if (widget) await removeOrDeleteWidget(widget).catch(tellNotSaved)
}
