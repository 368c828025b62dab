// What the tabs of App Settings share. Every change there is stored at once; the window's OK and Cancel play no part.
import { Button } from '../design/Button'
import { Choices } from '../design/OneOf'
import { SettingsRow } from '../design/SettingsRow'
import './settings.css'

interface ChoiceRowProps<Value> {
  label: string
  /** For screen readers, where the label alone says too little. */
  name?: string
  value: Value
  options: readonly (readonly [value: Value, label: string, title?: string])[]
  onChange(value: NoInfer<Value>): void
}

export function ChoiceRow<Value extends string | number | boolean>(props: ChoiceRowProps<Value>) {
  const { label, name = label, value, options, onChange } = props
  return (
    <SettingsRow label={label}>
      <Choices
        label={name}
        value={String(value)}
        options={options.map(([value, children, title]) => ({ value: String(value), children, title }))}
        onChange={(chosen) => onChange(options.find(([value]) => String(value) === chosen)?.[0] ?? value)}
      />
    </SettingsRow>
  )
}

export function ResetToDefaults(props: { atDefaults: boolean; onReset(): void; children: string }) {
  return (
    <div className="inline app-reset">
      <Button disabled={props.atDefaults} onClick={props.onReset}>
        Reset to App Defaults
      </Button>
      <span className="note">{props.children}</span>
    </div>
  )
}
