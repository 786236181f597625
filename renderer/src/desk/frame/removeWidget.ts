// What the button and the key that take a widget away do.
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { tellNotSaved } from './moveWidgets.ts'
import { confirmRemoveSection } from './sectionActions.ts'

export async function removeWidget(id: string): Promise<void> {
  if (widgetById(id)?.kind === 'section') return confirmRemoveSection(id)
  await useWidgetStore.getState().remove(id).catch(tellNotSaved)
}
