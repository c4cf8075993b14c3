/*
 * Shows the carrier's corrections beside the step they concern while a returned transfer is being
 * fixed. The look decides the form: one banner for all of them, or one banner each.
 */
import { actionableCorrections } from '#renderer/porting/portStages.ts'
import { lowerFirst } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'

import { carrierWord } from './flowView.ts'
import { isFixing, type Flow } from './portFlow.ts'

/**
 * The sentences below add their own period, so "Wrong PIN." must not become "Wrong PIN..".
 */
const withoutStop = (title: string) => title.replace(/\.$/, '')

/** What the carrier asked to change on the current step. */
export function CorrectionNotes({ flow }: { flow: Flow }) {
  const { port, step, look } = flow
  if (!port || !isFixing(flow)) return null
  // A correction that names no step would otherwise appear nowhere here, so review takes it in.
  const here = actionableCorrections(port).filter(
    (correction) => correction.step === step || (step === 'review' && !correction.step),
  )
  const carrier = carrierWord(flow)
  if (look === 'lineOnly') {
    const asked = `${carrier} asked for ${here.length === 1 ? 'a correction' : 'corrections'} here`
    return (
      here.length > 0 && (
        <Banner title={asked}>
          {here.map(({ title, fix }) => (
            <p key={title}>
              {withoutStop(title)}. {fix}
            </p>
          ))}
        </Banner>
      )
    )
  }
  return here.map(({ title, fix }) => (
    <Banner key={title}>
      {carrier} says: {lowerFirst(withoutStop(title))}. {fix}
    </Banner>
  ))
}
