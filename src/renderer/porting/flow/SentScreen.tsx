/*
 * Confirms that the request went out and lists the stages that follow. All the wording comes from
 * `sentWords`, which gets the flow and the `others` count. If a note couldn't be delivered,
 * `unsentNote` is not null and a banner offers to send it again.
 */
import './sentScreen.css'
import { NOTE_UNSENT } from '#renderer/porting/portStages.ts'
import { Banner } from '#ui/Banner.tsx'
import { CheckIcon } from '#ui/icons/icons.ts'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { sentWords } from './keepWords.ts'
import type { KeepNumberState } from './useKeepNumber.ts'

/** What happens next, once the request has gone out. */
export function SentScreen({ keep: { flow, send }, others }: { keep: KeepNumberState; others: number }) {
  // `keep` is renamed because the props already use that name. The first stage is drawn as done,
  // with a check mark; the others show their place, so the second one reads 2.
  const { heading, lead, stages, keep: advice, keepSub } = sentWords(flow, others)
  return (
    <div className="kivo-sent-screen" role="status">
      <BrandMoment name="all-caught-up" />
      <h2 className="kivo-sent-screen__title">
        <PhoneDigits>{heading}</PhoneDigits>
      </h2>
      <p>{lead}</p>
      {flow.unsentNote !== null && (
        <Banner action="Send it again" onAction={() => send({ type: 'sendNote' })}>
          {NOTE_UNSENT}
        </Banner>
      )}
      <ol>
        {stages.map(([title, text], index) => (
          <li key={title}>
            <span className="kivo-sent-screen__mark">{index === 0 ? <CheckIcon size={14} /> : index + 1}</span>
            <div>
              <b>{title}</b>
              <p>{text}</p>
            </div>
          </li>
        ))}
      </ol>
      <div className="kivo-sent-screen__keep">
        <b>{advice}</b>
        <p>{keepSub}</p>
      </div>
      <p>Follow it any time in Lines.</p>
    </div>
  )
}
