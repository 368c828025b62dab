/*
 * Draws the app's icons and its mark as inline SVG from shared path data. Both are hidden from
 * screen readers, so whatever holds them must carry the label.
 */
import { APP_MARK, ICONS, type IconName } from '../../shared/icons'

export function Icon({ name, className }: { name: IconName; className?: string }) {
  return (
    <svg className={className ? `icon ${className}` : 'icon'} data-icon={name} viewBox="0 0 16 16" aria-hidden="true">
      <path d={ICONS[name]} />
    </svg>
  )
}

export function AppMark() {
  return (
    <svg width={44} height={44} viewBox="0 0 44 44" aria-hidden="true">
      {APP_MARK.map((shape) => (
        <path key={shape.d} {...shape} />
      ))}
    </svg>
  )
}
