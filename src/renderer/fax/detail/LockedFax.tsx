/*
 * Stands in for the fax view when an inbound fax can't be opened, and tells the user what is known
 * about it all the same: its pages, the time it came and our number's name. The status picks
 * between two situations, each with its own title and text.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

import './faxDetail.css'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { FaxPane, Line } from '#renderer/fax/FaxPane.tsx'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { pagesText } from '#renderer/fax/model/faxWords.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { FaxRecord } from '#shared/practice/fax.ts'
import { timeLabel } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { DevicesIcon, LockIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

export function LockedFax({ fax, eyebrow, ourName }: { fax: FaxRecord; eyebrow: string; ourName: string | null }) {
  // Going through the action hook gives a failed opening of the help page a message for the user.
  const help = useAction(() => window.kivo.system.openExternal(`${kivoConfig.helpUrl}/practice-key`), {
    failure: 'Couldn’t open the help page. Try again.',
  })
  // In the pending_key state there is only text to read. In the other case this computer can be
  // linked, so the button to the sign-in settings and the help link appear.
  const waitsForKey = fax.status === 'pending_key'
  return (
    <FaxPane eyebrow={eyebrow} title={waitsForKey ? FAX_COPY.pendingServerTitle : FAX_COPY.pendingTitle}>
      <p>{waitsForKey ? FAX_COPY.pendingServerText : FAX_COPY.pendingText}</p>
      {!waitsForKey && (
        <Line>
          <ActionButton look="filled" onClick={() => navigateTo('/settings?tab=sign-in')}>
            <DevicesIcon size={16} />
            {FAX_COPY.linkComputer}
          </ActionButton>
          <LinkButton onClick={() => help.run()}>{FAX_COPY.keyHelp}</LinkButton>
        </Line>
      )}
      <div className="kivo-fax-detail__known">
        <LockIcon size={18} />
        <div>
          <b>{FAX_COPY.pendingKnowTitle}</b>
          <p>
            {FAX_COPY.pendingKnowText(pagesText(fax.pages), fax.createdAt ? timeLabel(fax.createdAt) : null, ourName)}
          </p>
          <p>{FAX_COPY.pendingKnowTeam}</p>
        </div>
      </div>
    </FaxPane>
  )
}
