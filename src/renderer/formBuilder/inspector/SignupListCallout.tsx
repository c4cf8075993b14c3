/*
 * Shows a callout while a sign-up element in the form has no list, and gives the picked list to
 * all that lack one. Whether it is needed is worked out from the spec on each render, so it goes
 * away once the filled-in spec comes back. It also stays hidden when lists aren't available.
 */
import './inspector.css'
import { useId } from 'react'

import type { SignupListCalloutProps } from '#renderer/formBuilder/page/panelProps.ts'
import { mapElements } from '#renderer/formspec/edit/elements.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { ListSelect } from '#renderer/newsletters/lists/ListSelect.tsx'
import type { MailingList } from '#shared/email/mailingLists.ts'
import { isSubscribeElement } from '#shared/formspec/subscribe.ts'
import { MailStackIcon } from '#ui/icons/icons.ts'

import { updateSubscribe } from './subscribeEdits.ts'

/** Asks for the list that a new sign-up still lacks. */
export function SignupListCallout({ spec, onSpec, practiceName }: SignupListCalloutProps) {
  const titleId = useId()
  const isMissing = spec.elements.some((element) => isSubscribeElement(element) && !element.list_id)
  // Has to run before the early return below, since React needs the same hooks in the same order
  // on each render.
  const { available, lists } = useMailingLists(isMissing)
  // Compared with false on purpose: while availability is still unknown, the callout shows.
  if (!isMissing || available === false) return null

  function pick(list: MailingList) {
    // The picked list goes first, so it is in the context even if the loaded lists are missing. It
    // can then appear twice, once from each source.
    const context = { practice: practiceName, lists: [list, ...(lists ?? [])] }
    // Elements that already have a list keep it: of three sign-ups with one assigned, two change.
    // They go out in one onSpec call, because separate calls built on the same spec would
    // overwrite each other.
    onSpec(
      mapElements(spec, (element) =>
        isSubscribeElement(element) && !element.list_id
          ? updateSubscribe(spec, element, { list_id: list.list_id }, context)
          : element,
      ),
    )
  }

  return (
    <section className="kivo-inspector__callout" aria-labelledby={titleId}>
      <MailStackIcon size={20} />
      <div>
        <h3 id={titleId}>Pick a list for signups</h3>
        <p>People who send this form join it. You can’t publish until a list is picked.</p>
      </div>
      <ListSelect label="List for signups" value="" onPick={pick} />
    </section>
  )
}
