/*
 * Shows the flow for bringing a number in inside the full-page step frame. useKeepNumber holds the
 * state; frameOf turns it into titles and steps, and keepGuideSpine into the rows of the column.
 * The body, the note and the buttons all get the same `keep`, so they move together.
 */
import { HowToPanel } from '#renderer/porting/flow/HowToField.tsx'
import { KeepActions, KeepNote } from '#renderer/porting/flow/KeepFooter.tsx'
import { KeepNumber } from '#renderer/porting/flow/KeepNumber.tsx'
import { frameOf, mainButton } from '#renderer/porting/flow/keepWords.ts'
import type { Opening } from '#renderer/porting/flow/portFlow.ts'
import { useKeepNumber } from '#renderer/porting/flow/useKeepNumber.ts'
import type { SessionContext } from '#shared/account/session.ts'

import { AddLineSpineFrame } from './AddLineSpineFrame.tsx'
import { keepGuideSpine } from './keepGuideSpine.ts'
import { LineChoices } from './LineChoices.tsx'
import { useNewLineTeam } from './useNewLineTeam.ts'

export interface KeepNumberStepsProps extends Pick<Opening, 'resume' | 'at' | 'name' | 'owner'> {
  session: SessionContext
  onClose: () => void
  onChanged: () => void
  /** Back to the other ways to get a line. */
  onOtherWay?: () => void
}

/** Brings a number in with its carrier's guide, on a page of its own. */
export function KeepNumberSteps({ session, onOtherWay, ...opening }: KeepNumberStepsProps) {
  // `resume` stays in `opening` as well, since useKeepNumber needs it to pick the request up
  // again.
  const { resume } = opening
  const team = useNewLineTeam(session)
  const keep = useKeepNumber({ ...opening, look: 'guided', me: team.me })
  const { flow, next } = keep
  const { steps, current, sourceName, heading, intro, note, title, eyebrow } = frameOf(flow)
  const sent = flow.view === 'sent'
  // The person at this computer is left out when the others are counted below.
  const members = team.membersWith(flow.forms.people, flow.forms.owner)
  // Enter follows the main button: while that is disabled, the key does nothing. Once a port
  // exists, or one is resumed, leaving reads "Close" instead of "Cancel". The way back to other
  // choices goes as soon as there is a port.
  return (
    <AddLineSpineFrame
      title={title}
      {...(note && { note })}
      steps={keepGuideSpine(steps, current, flow.port, { sent, fixing: flow.view === 'fix', sourceName })}
      numbered
      onEnter={mainButton(flow).disabled ? undefined : next}
      onCancel={keep.close}
      cancelLabel={flow.port || resume ? 'Close' : 'Cancel'}
      {...(onOtherWay && !flow.port && { switchBack: { label: 'Choose another way', onClick: onOtherWay } })}
      eyebrow={eyebrow}
      heading={heading}
      intro={intro}
      aside={flow.howTo && <HowToPanel keep={keep} />}
      footerNote={<KeepNote keep={keep} />}
      footerActions={<KeepActions keep={keep} />}
    >
      <KeepNumber
        keep={keep}
        lineChoices={<LineChoices keep={keep} team={team} />}
        others={members.filter((userId) => userId !== team.me).length}
      />
    </AddLineSpineFrame>
  )
}
