import type { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { useState } from 'react'
import { Button } from '../design/Button'
import { Field, Input } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { useRoot } from '../root/useRoot'

/** "example.com" would be a file beside the page, and a dead link in the e-book. "Sea.md" is such a file. */
const WEBSITE = /^(?!.*\.md\b)[\w-]+(\.[\w-]+)+(?=[/?#]|$)/i
/** So would "ada@example.com". */
const EMAIL = /^[^\s:/?#@]+@[^\s@]+$/

/** The address of the selected words, or of the link that the caret stands in or touches, as `extendMarkRange` takes it. */
function hrefAt(editor: Editor): string | undefined {
  const { $from, empty } = editor.state.selection
  if (!empty) return editor.getAttributes('link').href
  const marks = [$from.nodeAfter, $from.nodeBefore].flatMap((node) => node?.marks ?? [])
  return marks.find(({ type }) => type.name === 'link')?.attrs.href
}

/** An empty address removes the link. Not Tiptap's `setLink`, which silently refuses schemes it does not know. */
function setLink(editor: Editor, address: string): void {
  const href = address.replace(WEBSITE, 'https://$&').replace(EMAIL, 'mailto:$&')
  const { empty, to } = editor.state.selection
  const hasWords = !empty || hrefAt(editor) !== undefined
  const chain = editor.chain().extendMarkRange('link').setMeta('preventAutolink', true)
  if (!href) chain.unsetLink()
  else if (hasWords) chain.setMark('link', { href })
  else
    chain.command(({ tr }) => {
      const { from } = tr.selection
      const link = editor.schema.mark('link', { href })
      // What is typed next is no part of the link.
      tr.insertText(address)
        .addMark(from, from + address.length, link)
        .removeStoredMark(link)
      return true
    })
  // With the link's words selected, the next key would replace them.
  if (hasWords) chain.command(({ tr }) => !!tr.setSelection(Selection.near(tr.doc.resolve(to), -1)))
  chain.run()
}

export default function LinkDialog({ onClose }: { onClose(): void }) {
  const editor = useRoot((root) => root.editor)
  const [current] = useState<string>(() => hrefAt(editor) ?? '')
  const [address, setAddress] = useState(current)

  function close(): void {
    editor.view.focus()
    onClose()
  }

  function apply(href: string): void {
    if (editor.isEditable) setLink(editor, href.trim())
    close()
  }

  return (
    <ModalDialog
      title={current ? 'Edit link' : 'Insert link'}
      onClose={close}
      footer={
        <>
          {current && (
            <Button look="danger" onClick={() => apply('')}>
              Remove link
            </Button>
          )}
          <span className="spacer" />
          <Button onClick={close}>Cancel</Button>
          <Button look="primary" onClick={() => apply(address)}>
            OK
          </Button>
        </>
      }
    >
      <form
        onSubmit={(event) => {
          event.preventDefault()
          apply(address)
        }}
      >
        <Field label="Web address">
          <Input placeholder="https://" spellCheck={false} autoFocus value={address} onChange={setAddress} />
        </Field>
      </form>
    </ModalDialog>
  )
}
