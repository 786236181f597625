import { makeShapeTool } from './shapeTool.tsx'

export default makeShapeTool({
  id: 'roundRect',
  kind: 'roundRect',
  label: 'Rounded rectangle',
  icon: 'rounded_corner',
  order: 60,
  undoLabel: 'Rounded rectangle',
})
