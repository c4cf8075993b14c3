/*
 * Chooses which view of the website chat to show: loading, start or setup. It calls both data
 * hooks once and passes the results down.
 */
import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'

import { isStarted } from './startChat.ts'
import { StartedChat } from './StartedChat.tsx'
import { HEAD, StartView } from './StartView.tsx'
import { useWebsiteChat } from './useWebsiteChat.ts'

/** The chat on the practice's website: its start, its setup and a preview. */
export function WebsiteChatSection(props: SectionProps) {
  const chat = useWebsiteChat()
  const business = useBusinessDetails()
  const { config } = chat
  const openDetails = () => props.onOpenSection('practice-details')

  // Waiting for the business details as well keeps StartView from briefly claiming that the
  // website is missing.
  if (!config || business.loading)
    return (
      <SectionLayout {...HEAD}>
        <Loaded from={chat.load} what="website chat settings" placeholder={null}>
          {() => null}
        </Loaded>
      </SectionLayout>
    )
  // A started chat comes back here while its type is being chosen again, so being started isn't
  // enough to show the setup.
  if (!isStarted(config) || chat.isChoosing)
    return <StartView admin={props.admin} chat={chat} business={business} onOpenDetails={openDetails} />
  return <StartedChat shell={props} chat={chat} config={config} business={business} onOpenDetails={openDetails} />
}
