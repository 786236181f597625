// Tables that repeat their first row on every printed page.
import { Extension } from '@tiptap/core'

export const headerRepeat = Extension.create({
  name: 'headerRepeat',
  addGlobalAttributes: () => [
    {
      types: ['table'],
      attributes: {
        headerRepeat: {
          default: false,
          parseHTML: (element) => element.getAttribute('data-header-repeat') === 'true',
          renderHTML: ({ headerRepeat }) => (headerRepeat ? { 'data-header-repeat': 'true' } : {}),
        },
      },
    },
  ],
})
