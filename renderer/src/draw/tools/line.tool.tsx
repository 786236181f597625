import { makeShapeTool } from './shapeTool.tsx'

export default makeShapeTool({ id: 'line', kind: 'line', label: 'Line', icon: 'pen_size_1', order: 100, key: '\\', undoLabel: 'Line' })
