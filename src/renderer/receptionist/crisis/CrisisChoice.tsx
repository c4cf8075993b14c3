/*
 * Offers the two crisis modes as cards and sends a choice at once. The selected card follows from
 * whether the stored settings really ring someone, not from the stored mode by itself. So if the
 * on-call mode is stored but rings nobody, the 988 card stays selected. Choosing on-call with an
 * empty list also opens the place where people are added.
 */
import { ringsOnCall, type CrisisMode } from '#shared/calls/crisis.ts'
import { Banner } from '#ui/Banner.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { crisisErrorText } from './crisisErrorText.ts'
import { CrisisNotes } from './CrisisNotes.tsx'
import type { Crisis } from './useCrisis.ts'
import { useRungPeople } from './useCrisisSummary.ts'

export interface CrisisProps {
  crisis: Crisis
  admin: boolean
}

const LOAD_FAILED = 'Couldn’t load crisis settings. Check your connection and try again.'

/**
 * Stands in wherever the settings haven't been read: a skeleton until the load has failed, then a
 * banner that tries again.
 */
export function CrisisUnread({ failed, error, reload }: Crisis['load']) {
  if (!failed) return <SkeletonList rows={2} label="Loading crisis settings" />
  return (
    <Banner action="Try again" onAction={() => void reload()}>
      {crisisErrorText(error, LOAD_FAILED)}
    </Banner>
  )
}

/** The two modes, as the service has them. */
export function CrisisChoice({ crisis, admin, onOpen }: CrisisProps & { onOpen: () => void }) {
  const { load, stored, change, saving } = crisis
  const rungPeople = useRungPeople()
  if (!stored) return <CrisisUnread {...load} />

  function choose(mode: CrisisMode) {
    change({ mode })
    // stored is still the value from before the change here. With nobody listed, the mode alone
    // would ring no one, so the choice leads straight on to the list.
    if (mode === 'oncall_then_988' && stored?.oncall.length === 0) onOpen()
  }

  // An empty result shows as "nobody" on the card.
  const names = rungPeople(stored.oncall)
    .map(({ name }) => name)
    .join(', ')
  return (
    <>
      <RadioCardGroup<CrisisMode>
        aria-label="When a caller may be in crisis"
        options={[
          {
            value: '988_only',
            label: 'Give 988 and alert you',
            description: 'The AI stays on the line and you get an alert right away',
            disabled: !admin,
          },
          {
            value: 'oncall_then_988',
            label: 'Call your on-call people first',
            description: 'Up to 3, in order. If no one answers, the caller is connected to 988.',
            disabled: !admin,
            details: ringsOnCall(stored) && <LinkButton onClick={onOpen}>On call: {names || 'nobody'}</LinkButton>,
          },
        ]}
        value={ringsOnCall(stored) ? 'oncall_then_988' : '988_only'}
        onChange={choose}
      />
      {saving && <Hint>Saving…</Hint>}
      <CrisisNotes testNumber={load.data?.lifeline_stand_in === true} />
    </>
  )
}
