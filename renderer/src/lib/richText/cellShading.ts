// The colour behind a cell of a table.
import { Extension } from '@tiptap/core'
import { isPlainColour } from '../../../../shared/writing/headingStyles.ts'

export const cellShading = Extension.create({
  name: 'cellShading',
  addGlobalAttributes: () => [
    {
      types: ['tableCell', 'tableHeader'],
      attributes: {
        background: {
          default: null,
          parseHTML: (element) => element.style.backgroundColor || null,
          renderHTML: ({ background }) => (isPlainColour(background) ? { style: `background-color: ${background}` } : {}),
        },
      },
    },
  ],
})
