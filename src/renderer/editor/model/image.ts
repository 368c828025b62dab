import { Image } from '@tiptap/extension-image'
import type { Attrs } from '@tiptap/pm/model'
import { pictureSizeOf } from '../../../shared/book/pictures/pictureSizes'
import { pagePictureUrl } from '../pictureAddresses'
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
  addNodeView: () => (props) => ({ dom: shownPicture(props.node.attrs) }),
}).configure({ inline: true, allowBase64: false })

function shownPicture({ src, alt, title, width, size }: Attrs): HTMLImageElement {
  const picture = document.createElement('img')
  picture.src = pagePictureUrl(src ?? '')
  picture.alt = alt ?? ''
  if (title) picture.title = title
  if (width) picture.setAttribute('width', width)
  const step = pictureSizeOf(size)
  if (step) picture.style.width = `${step.percent}%`
  return picture
}
