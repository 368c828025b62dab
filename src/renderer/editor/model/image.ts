import { Image } from '@tiptap/extension-image'
import { pictureSizeOf } from '../../../shared/book/pictures/pictureSizes'
import { imageView } from '../look/blockViews'
import { flagAttribute, textAttribute } from './attributes'

export const image = Image.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      ...textAttribute('src'),
      ...textAttribute('alt'),
      ...textAttribute('title'),
      size: {
        default: null,
        parseHTML: (element) => pictureSizeOf(element.getAttribute('data-size'))?.id,
        renderHTML: ({ size }) => (size ? { 'data-size': size } : null),
      },
      // The picture need not stay on the page of the block after it.
      loose: {
        default: false,
        parseHTML: (element) => element.getAttribute('data-keep') === 'no',
        renderHTML: ({ loose }) => (loose ? { 'data-keep': 'no' } : null),
      },
      // In print the picture has a page of its own.
      ...flagAttribute('alone', 'data-alone'),
    }
  },

  // The HTML form keeps the path as the page has it; only the picture on screen needs an address.
  addNodeView: () => imageView,
}).configure({ inline: true, allowBase64: false })
