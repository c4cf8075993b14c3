import { useAction } from '#renderer/data/saving/useAction.ts'

import './showOlder.css'
import { ActionButton } from '#ui/ActionButton.tsx'

/** The end of a list that holds only the newest rows. */
export function ShowOlder({ what, load }: { what: string; load: () => Promise<unknown> }) {
  const older = useAction(load, { failure: `Couldn’t load older ${what}. Try again.` })
  return (
    <ActionButton className="kivo-show-older" busy={older.busy} onClick={() => older.run()}>
      {older.busy ? `Loading older ${what}…` : `Show older ${what}`}
    </ActionButton>
  )
}
