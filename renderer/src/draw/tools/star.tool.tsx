import { makeShapeTool } from './shapeTool.tsx'

export default makeShapeTool({ id: 'star', kind: 'star', label: 'Star', icon: 'star', order: 90, undoLabel: 'Star' })
