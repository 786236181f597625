import { makeShapeTool } from './shapeTool.tsx'

export default makeShapeTool({
  id: 'ellipse',
  kind: 'ellipse',
  label: 'Ellipse',
  icon: 'circle',
  order: 70,
  key: 'L',
  undoLabel: 'Ellipse',
})
