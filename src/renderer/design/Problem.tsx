import { Icon } from './Icon'

/** What went wrong, under the thing it is about. Nothing when there is nothing to say. */
export function Problem({ says, id }: { says: string | null; id?: string }) {
  if (!says) return null
  return (
    <p className="problem" role="alert" id={id}>
      <Icon name="warning" />
      <span>{says}</span>
    </p>
  )
}
