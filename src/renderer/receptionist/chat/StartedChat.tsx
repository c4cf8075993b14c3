/*
 * Shows the whole setup of a started chat beside a live preview. The context hands the config,
 * save, the last error and the read-only flag to the parts, so they need few props. State that
 * both a part and the preview depend on is held here: the photo upload and the switch for the Kivo
 * line. Changes stored by a call of their own come back through apply, the others go through save.
 */
import './websiteChat.css'
import { useState } from 'react'

import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { usePoweredBy } from '#renderer/practice/brand/usePoweredBy.ts'
import type { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { chatSuggestions, practiceAnswers } from '#renderer/receptionist/knowledge/practiceAnswers.ts'
import { usePracticeKnowledge } from '#renderer/receptionist/knowledge/usePracticeKnowledge.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'

import { ChatHeader } from './ChatHeader.tsx'
import { ChatPreview } from './ChatPreview.tsx'
import { ChatSetupContext } from './chatSetup.ts'
import { Closed } from './Closed.tsx'
import { Conversation } from './Conversation.tsx'
import { Install } from './Install.tsx'
import { Look } from './Look.tsx'
import { hideAvatar } from './ownPhoto.ts'
import { Persona } from './Persona.tsx'
import { Setup } from './Setup.tsx'
import { useChatUpload } from './useChatUpload.ts'
import type { WebsiteChat } from './useWebsiteChat.ts'

interface StartedChatProps {
  shell: SectionProps
  chat: WebsiteChat
  /**
   * Passed apart from chat because the caller has already ruled out a missing config, which
   * chat.config alone doesn't tell.
   */
  config: ChatWidgetConfig
  business: ReturnType<typeof useBusinessDetails>
  onOpenDetails: () => void
}

/** The setup of a chat that has been started, beside a preview. */
export function StartedChat({ shell, chat, config, business, onOpenDetails }: StartedChatProps) {
  const { apply, load } = chat
  // Held here and not in Persona because the avatar row starts the upload and the preview shows
  // its picture.
  const photo = useChatUpload('avatar', (custom_avatar_url) => {
    hideAvatar(null)
    // Both fields change together: the preview uses custom_avatar_url only while avatar_id is
    // 'custom', so the address alone wouldn't show.
    apply({ avatar_id: 'custom', custom_avatar_url })
  })
  const knowledge = usePracticeKnowledge()
  const practicePoweredBy = usePoweredBy().value?.website_chat
  // Undefined until the switch in Look reports a value. From then on it outranks the practice's
  // setting, which outranks the chat's. The chain uses ?? so that a false counts: false here with
  // true for the practice gives false. With nothing set anywhere the line shows, since only an
  // explicit false in the config hides it.
  const [poweredBy, setPoweredBy] = useState<boolean>()
  // The chat's own questions take precedence: with even one chip, an empty list is passed in place
  // of the practice's answers. Without chips, the suggestions rest on those answers.
  const chips = config.faq_chips ?? []

  return (
    <ChatSetupContext value={{ config, save: chat.save, error: chat.error, readOnly: !shell.admin }}>
      <div className="kivo-website-chat">
        <ChatHeader turnOn={chat.turnOn} business={business} onOpenDetails={onOpenDetails} />
        <StaleNote from={load} what="website chat settings" />
        <div className="kivo-website-chat__columns">
          <Setup
            onReload={load.reload}
            parts={{
              persona: (
                <Persona
                  avatar={{ upload: photo, apply, reload: load.reload }}
                  onChangeType={() => chat.chooseType(true)}
                  onOpenKnowledge={() => shell.onOpenSection('knowledge')}
                />
              ),
              conversation: <Conversation />,
              look: <Look apply={apply} onPoweredBy={setPoweredBy} />,
              closed: <Closed onOpenHours={() => shell.onNavigate('/settings?tab=practice-details&focus=hours')} />,
              install: <Install website={business.data?.website} />,
            }}
          />
          <ChatPreview
            practiceName={shell.practiceName}
            poweredBy={poweredBy ?? practicePoweredBy ?? config.show_powered_by !== false}
            photo={photo.pictureFor(config.avatar_id === 'custom' ? config.custom_avatar_url : null)}
            suggestions={chatSuggestions(chips, chips.length > 0 ? [] : practiceAnswers(knowledge.data?.data.faqs))}
          />
        </div>
      </div>
    </ChatSetupContext>
  )
}
