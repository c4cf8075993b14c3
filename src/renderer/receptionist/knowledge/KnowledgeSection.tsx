/*
 * Loads the practice's facts through useKnowledge and hands them to the cards of one settings
 * page. The settings facts and the services card take theirs from the loaded answer, while the two
 * lists read from record and each write back a single field. What a card reports through onError
 * appears in one error line above them all. The admin flag is passed to each card as its right to
 * edit.
 */
import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'

import { Answers } from './Answers.tsx'
import { helpVideos } from './helpVideos.ts'
import { HelpVideos } from './HelpVideos.tsx'
import { KNOWS_TITLE } from './knowledgeSummary.ts'
import { practiceAnswers } from './practiceAnswers.ts'
import { ServicesCard } from './ServicesCard.tsx'
import { SettingsFacts } from './SettingsFacts.tsx'
import { UsedByRow } from './UsedByRow.tsx'
import { useKnowledge } from './useKnowledge.ts'

const HEAD = {
  title: KNOWS_TITLE,
  sub: 'Your AI receptionist and website chat answer from these facts.',
}

/** What the practice tells its AI receptionist and its website chat about itself. */
export function KnowledgeSection({ admin, onNavigate, onOpenSection }: SectionProps) {
  // Both save functions take only the fields that change, here faqs or help_videos. save gives a
  // boolean, while saveQuiet gives an outcome that the caller has to show itself, which is why the
  // dialogs use it.
  const { load, record, error, setError, save, saveQuiet } = useKnowledge()
  // The layout wraps Loaded and not the other way round, so the title and subtitle stand whatever
  // the state of the load.
  return (
    <SectionLayout {...HEAD}>
      <Loaded from={load} what="what Kivo knows" placeholder={null}>
        {({ data: stored, from_settings }) => (
          <>
            <UsedByRow onNavigate={onNavigate} onOpenChat={() => onOpenSection('websites')} />
            {!admin && <Hint>Only owners and admins can change these.</Hint>}
            <ErrorLine>{error}</ErrorLine>
            <SettingsFacts
              facts={from_settings ?? {}}
              canEdit={admin}
              onError={setError}
              onOpenDetails={() => onOpenSection('practice-details')}
            />
            <ServicesCard stored={stored} canEdit={admin} save={saveQuiet} onError={setError} />
            <Answers
              list={practiceAnswers(record?.faqs)}
              canEdit={admin}
              save={(faqs) => save({ faqs })}
              saveQuiet={(faqs) => saveQuiet({ faqs })}
            />
            <HelpVideos
              list={helpVideos(record?.help_videos)}
              canEdit={admin}
              save={(help_videos) => save({ help_videos })}
              saveQuiet={(help_videos) => saveQuiet({ help_videos })}
            />
          </>
        )}
      </Loaded>
    </SectionLayout>
  )
}
