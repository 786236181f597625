import { makeShapeTool } from './shapeTool.tsx'

export default makeShapeTool({ id: 'polygon', kind: 'polygon', label: 'Polygon', icon: 'hexagon', order: 80, undoLabel: 'Polygon' })
