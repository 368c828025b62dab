import { Extension } from '@tiptap/core'
import { classicListDepth, classicListLabel } from '../../../shared/book/text/classicLines'

/** A classic page has no lists, only paragraphs that keep the marker they were written with. */
export const classicListLines = Extension.create({
  name: 'classicListLines',
  priority: 200,

  addGlobalAttributes: () => [
    {
      types: ['paragraph'],
      attributes: {
        marker: {
          default: null,
          keepOnSplit: false,
          parseHTML: (element) => element.getAttribute('data-marker') || null,
          renderHTML: ({ marker }) =>
            marker
              ? {
                  'data-marker': marker,
                  'data-label': classicListLabel(marker),
                  'data-depth': String(classicListDepth(marker)),
                }
              : null,
        },
      },
    },
  ],
})
