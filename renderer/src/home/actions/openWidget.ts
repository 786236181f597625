export { showOnDesk as openWidgetOnDesk } from '../../lib/services/showOnDesk.ts'
