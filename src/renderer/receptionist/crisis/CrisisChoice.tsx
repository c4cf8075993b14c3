import { ringsOnCall, type CrisisMode } from '#shared/calls/crisis.ts'
import { Banner } from '#ui/Banner.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { CrisisNotes } from './CrisisNotes.tsx'
import { knownCrisis } from './crisisStep.ts'
import type { Crisis } from './useCrisis.ts'
import { useRungPeople } from './useCrisisSummary.ts'

export interface CrisisProps {
  crisis: Crisis
  admin: boolean
}

export function CrisisUnread({ state, dispatch }: Crisis) {
  if (!state.readError) return <SkeletonList rows={2} label="Loading crisis settings" />
  return (
    <Banner action="Try again" onAction={() => dispatch({ type: 'reread' })}>
      {state.readError}
    </Banner>
  )
}

/** The two modes, as the service has them. */
export function CrisisChoice({ crisis, admin, onOpen }: CrisisProps & { onOpen: () => void }) {
  const { state, dispatch } = crisis
  const rungPeople = useRungPeople()
  const known = knownCrisis(state)
  if (!known) return <CrisisUnread {...crisis} />

  function choose(mode: CrisisMode) {
    dispatch({ type: 'change', fields: { mode } })
    if (mode === 'oncall_then_988' && known?.oncall.length === 0) onOpen()
  }

  const names = rungPeople(known.oncall)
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
            details: ringsOnCall(known) && <LinkButton onClick={onOpen}>On call: {names || 'nobody'}</LinkButton>,
          },
        ]}
        value={ringsOnCall(known) ? 'oncall_then_988' : '988_only'}
        onChange={choose}
      />
      {state.sending && <Hint>Saving…</Hint>}
      <CrisisNotes testNumber={state.testNumber} />
    </>
  )
}
