/*
 * Walks a person through the features of a phone line and shows how many are configured. It loads
 * the line's records, the business details and the time zone, then gives each feature card the
 * stored record that its form edits. The practice information is held here rather than in its
 * card, because routing, auto-reply and the receptionist depend on it too. What was set up before
 * and what was done in this step are kept apart and merged into one status for each feature. Each
 * card saves by itself, so finishing just calls onFinish.
 */
import './configureLineStep.css'
import { Button } from 'antd'
import { useState } from 'react'

import { useLineZone } from '#renderer/lineDialogs/useLineZone.ts'
import { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { ArrowRightIcon, CheckCircleIcon, ChevronsRightIcon } from '#ui/icons/icons.ts'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { KivoProgress } from '#ui/loaders/KivoProgress.tsx'

import { AiReceptionistCard } from './AiReceptionistCard.tsx'
import { AutoReplyCard } from './AutoReplyCard.tsx'
import { CallRoutingCard } from './CallRoutingCard.tsx'
import { FeatureCard } from './FeatureCard.tsx'
import { FEATURES, progressOf, setUpFeatures, type CardStatus, type FeatureKey } from './features.ts'
import { MissedCallTextCard } from './MissedCallTextCard.tsx'
import { infoSummary, practiceInfoFrom, type EditedInfo, type InfoIn } from './practiceInfo.ts'
import { PracticeInfoCard } from './PracticeInfoCard.tsx'
import { RingbackMusicCard } from './RingbackMusicCard.tsx'
import { StoredForm } from './StoredForm.tsx'
import { useCardForm } from './useCardForm.ts'
import { useLineRecords } from './useLineRecords.ts'
import { VoicemailCard } from './VoicemailCard.tsx'

export interface ConfigureLineStepProps {
  lineId: string
  /** E.164 */
  lineNumber: string
  practiceName: string
  /** A number that was just bought can't, until its practice is registered. */
  canText?: boolean
  /**
   * Called by the finish buttons and the skip button alike; it isn't told which one was pressed.
   */
  onFinish: () => void
}

/** Sets up a line's features, each on a card of its own. Nothing is required. */
export function ConfigureLineStep({
  lineId,
  lineNumber,
  practiceName,
  canText = false,
  onFinish,
}: ConfigureLineStepProps) {
  // The hooks from here to useCardForm must stay above the loading return, since React needs the
  // same hooks in each render.
  const records = useLineRecords(lineId)
  const business = useBusinessDetails()
  const zone = useLineZone(lineId)
  // Statuses set during this step. They take precedence over found.
  const [chosen, setChosen] = useState<Partial<Record<FeatureKey, CardStatus>>>({})
  // Holds just the practice fields that were changed here. Its hours entry tells the other cards
  // whether the hours were edited or merely loaded.
  const [edited, setEdited] = useState<EditedInfo>({})
  // As it was at first: saving one feature doesn't set up another.
  const [found, setFound] = useState<readonly FeatureKey[] | null>(null)
  const { settings, rule, replies, missedCall, assistant } = records
  // Empty records stand in for what has no data, so the practice form can be built even before
  // loading ends or after it failed.
  const stored = { business: business.data ?? {}, rule: rule.data ?? {}, assistant: assistant.data ?? {} }
  // One form over three sources. It feeds the practice card, the hours of routing and auto-reply,
  // and the summary line.
  const { form: info, change: changeInfo, inNewest } = useCardForm(stored, practiceInfoFrom)
  // Also protects the snapshot below, which must not be taken from records that are still loading.
  if (zone.loading || Object.values(records).some(({ loading }) => loading))
    return (
      <p className="kivo-configure-line-step__loading" role="status">
        <KivoLoader size={48} decorative />
        Loading configuration...
      </p>
    )

  // Swaps the assistant's record for a newer one and keeps the other two sources, so a save can
  // work out the practice information against what is stored by then.
  const infoIn: InfoIn = (newest) => inNewest({ ...stored, assistant: newest })
  // Sets state while rendering, which React allows for a component's own state and answers with
  // another render. It happens once, as even an empty list is truthy and ends the condition.
  if (!found)
    setFound(
      setUpFeatures({
        settings: settings.data,
        rule: rule.data,
        replies: replies.data,
        missedCall: missedCall.data,
        assistant: assistant.data,
      }),
    )
  // A status from this step wins, then the snapshot. For example, a feature in found is
  // 'completed' until its card sets another status, and one in neither is 'pending'.
  const statusOf = (key: FeatureKey): CardStatus => chosen[key] ?? (found?.includes(key) ? 'completed' : 'pending')
  const statuses = Object.fromEntries(FEATURES.map(({ key }) => [key, statusOf(key)])) as Record<FeatureKey, CardStatus>
  const { total, configured, resolved, allResolved } = progressOf(statuses)
  // Worded to complete a sentence such as "they start sending once …", so it has no capital and no
  // full stop. Null means that texts can go out already.
  const waitsFor = canText
    ? null
    : isTollFreeE164(lineNumber)
      ? 'this toll-free number passes texting verification (submit it from Lines; usually 1–2 weeks)'
      : 'your texting registration is approved (submit it from Lines)'

  // Builds the form of one feature. StoredForm passes the record on as from, and a successful save
  // marks the feature as completed through onSaved.
  function renderForm(key: FeatureKey) {
    // Works from the previous state, so statuses set for other features in the same moment aren't
    // lost.
    const set = (status: CardStatus) => setChosen((before) => ({ ...before, [key]: status }))
    const card = { lineId, onSaved: () => set('completed') }
    switch (key) {
      // Stored in the assistant's record, the same one that the receptionist's card edits. Rule
      // and replies are handed over as well, since they also depend on the hours.
      case 'practice_info':
        return (
          <StoredForm from={assistant}>
            {(from) => (
              <PracticeInfoCard
                {...card}
                from={from}
                info={info}
                infoIn={infoIn}
                zone={zone}
                business={business}
                hoursEdited={!!edited.hours}
                rule={rule}
                replies={replies}
                onChange={(fields) => {
                  // Both are needed: the form holds the values to show, and edited remembers which
                  // fields were touched.
                  changeInfo(fields)
                  setEdited((before) => ({ ...before, ...fields }))
                }}
              />
            )}
          </StoredForm>
        )
      case 'voicemail':
        return (
          <StoredForm from={settings}>
            {(from) => <VoicemailCard {...card} from={from} practiceName={practiceName} />}
          </StoredForm>
        )
      // Takes the hours from the form, so an edit in the practice card shows here before it is
      // saved.
      case 'call_routing':
        return (
          <StoredForm from={rule}>
            {(from) => (
              <CallRoutingCard {...card} from={from} hours={info.hours} zone={zone} assistant={assistant.data} />
            )}
          </StoredForm>
        )
      case 'auto_reply':
        return (
          <StoredForm from={replies}>
            {(from) => (
              <AutoReplyCard
                {...card}
                from={from}
                waitsFor={waitsFor}
                hours={info.hours}
                zone={zone}
                hoursEdited={!!edited.hours}
              />
            )}
          </StoredForm>
        )
      case 'missed_call_text':
        return (
          <StoredForm from={missedCall}>
            {(from) => <MissedCallTextCard {...card} from={from} waitsFor={waitsFor} />}
          </StoredForm>
        )
      case 'ai_receptionist':
        return (
          <StoredForm from={assistant}>
            {(from) => <AiReceptionistCard {...card} from={from} practice={{ infoIn, edited, practiceName }} />}
          </StoredForm>
        )
      // Shares the settings record with voicemail.
      case 'hold_music':
        return <StoredForm from={settings}>{(from) => <RingbackMusicCard {...card} from={from} />}</StoredForm>
    }
  }

  // The bar fills with the resolved features, while its text counts the configured ones. Forms are
  // passed as functions, so FeatureCard decides when one is built. Until all features are
  // resolved, skipping stays possible, and the finish button joins it once at least one is
  // configured.
  return (
    <div className="kivo-configure-line-step">
      <header>
        <h2 className="kivo-configure-line-step__title">Configure Your Line</h2>
        <p>Set up features now, or skip and configure later from the Lines page.</p>
      </header>
      <KivoProgress
        label="Line features"
        value={resolved}
        total={total}
        format={() => `${configured} of ${total} configured`}
      />
      {FEATURES.map((feature) => (
        <FeatureCard
          key={feature.key}
          feature={feature}
          status={statusOf(feature.key)}
          summary={feature.key === 'practice_info' ? infoSummary(info) : 'Configured'}
          onStatus={(status) => setChosen((before) => ({ ...before, [feature.key]: status }))}
        >
          {() => renderForm(feature.key)}
        </FeatureCard>
      ))}
      {allResolved ? (
        <footer className="kivo-configure-line-step__foot">
          <Button type="primary" size="large" icon={<CheckCircleIcon size={18} />} onClick={onFinish}>
            Finish Setup
          </Button>
        </footer>
      ) : (
        <footer className="kivo-configure-line-step__foot" data-spread>
          <Button type="text" icon={<ChevronsRightIcon size={16} />} onClick={onFinish}>
            Skip All & Finish
          </Button>
          {configured > 0 && (
            <Button type="primary" icon={<ArrowRightIcon size={16} />} iconPlacement="end" onClick={onFinish}>
              Finish Setup
            </Button>
          )}
        </footer>
      )}
    </div>
  )
}
