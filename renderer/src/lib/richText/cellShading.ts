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
          // Spreadsheets of other makers still say it the old way.
          parseHTML: (element) => element.style.backgroundColor || element.getAttribute('bgcolor') || null,
          renderHTML: ({ background }) => (isPlainColour(background) ? { style: `background-color: ${background}` } : {}),
        },
      },
    },
  ],
})
