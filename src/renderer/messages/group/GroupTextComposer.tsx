/*
 * Renders the pane for writing a group text, as steps over one draft held by useGroupComposer. The
 * reader first settles the moment; after that the audience, message and time sections appear
 * together with the send footer. Each section receives the whole composer object, so a change made
 * in one is seen by the others through the shared draft.
 */
import { useState } from 'react'

import { navigateTo, TEXTING_PATH } from '#renderer/frame/shell/navigation.ts'
import { Banner } from '#ui/Banner.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AudienceSection } from './composer/AudienceSection.tsx'
import { MessageSection } from './composer/MessageSection.tsx'
import { MomentSection } from './composer/MomentSection.tsx'
import { SendFooter } from './composer/SendFooter.tsx'
import { useGroupComposer, type GroupTextComposerProps } from './composer/useGroupComposer.ts'
import { WhenSection } from './composer/WhenSection.tsx'
import { GroupHint, GroupPane } from './GroupPane.tsx'

const TITLE = 'Group text'

/** Needs a new `key` for every launch. */
export function GroupTextComposer(props: GroupTextComposerProps) {
  const composer = useGroupComposer(props)
  const { moment } = composer.draft
  // Reads the moment on the first render alone, so a launch with a moment already set skips the
  // chooser. A later launch without a new key would keep the old value.
  const [choosing, setChoosing] = useState(moment === null)

  // Has to stay below the hooks above, since React needs the same hooks to run on every render.
  if (composer.textLines.length === 0)
    return (
      <GroupPane title={TITLE} onClose={props.onClose}>
        <GroupHint>No line can send texts yet. Group texts go out once a line’s texting is approved.</GroupHint>
        <LinkButton onClick={() => navigateTo(TEXTING_PATH)}>Texting registration</LinkButton>
      </GroupPane>
    )

  return (
    <GroupPane
      title={TITLE}
      onClose={props.onClose}
      frozen={composer.sending.state.phase !== 'composing'}
      footerFollows
      footer={!choosing && <SendFooter {...composer} />}
    >
      <GroupHint>
        Everyone gets their own text from your line. Replies come back to each person’s conversation.
      </GroupHint>
      <MomentSection
        moment={moment}
        open={choosing}
        onOpen={() => setChoosing(true)}
        onPick={(picked) => {
          // Picking also closes the chooser, which brings back the footer and the remaining
          // sections.
          composer.pickMoment(picked)
          setChoosing(false)
        }}
      />
      {!choosing && (
        <>
          {moment === 'openings' && (
            <Banner tone="info" action="Open the waitlist" onAction={() => navigateTo('/schedule?view=waitlist')}>
              One time opened up? Offer it from the waitlist instead: the first person to book gets it, and everyone
              else stays on the list.
            </Banner>
          )}
          <AudienceSection {...composer} />
          <MessageSection {...composer} />
          <WhenSection {...composer} />
        </>
      )}
    </GroupPane>
  )
}
