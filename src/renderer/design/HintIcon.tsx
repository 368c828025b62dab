import { Icon } from './Icon'

/** A small mark that explains what stands before it, in its tip. */
export function HintIcon({ text, warns = false }: { text: string; warns?: boolean }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the tip also shows on focus, which is the keyboard's way to it
    <span className={warns ? 'why warning' : 'why'} role="img" tabIndex={0} title={text} aria-label={text}>
      <Icon name={warns ? 'warning' : 'help'} />
    </span>
  )
}
