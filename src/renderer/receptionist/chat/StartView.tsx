/*
 * Asks for the practice type and starts the chat with it. The choice is local state until the
 * button passes it to start.run, so changing cards stores nothing. The same view serves a chat
 * that is already started and whose type is being changed. An admin and a website in the practice
 * details are both needed before the button works.
 */
import { useState } from 'react'

import { CardBody, RowEnd, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import type { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import {
  PencilIcon,
  SpecialtyChiroIcon,
  SpecialtyMedicalIcon,
  SpecialtySpaIcon,
  SpecialtyTherapyIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import type { AgentType } from './chatPresets.ts'
import { isStarted } from './startChat.ts'
import type { WebsiteChat } from './useWebsiteChat.ts'
import { WebsiteMissing } from './WebsiteMissing.tsx'

import './websiteChat.css'

/**
 * Also used by WebsiteChatSection while it loads, so the heading stays the same when this view
 * takes over.
 */
export const HEAD = {
  title: 'Website chat',
  sub: 'A chat bubble on your website that answers visitors and helps them book.',
}

/**
 * The const assertion keeps each value a literal, so a chosen card fits AgentType in setType. Icon
 * is taken out of each entry when the options are built and passed on as a rendered element in
 * meta.
 */
const TYPES = [
  {
    value: 'therapy',
    label: 'Therapy and counseling',
    description: 'Mental health, psychology, social work',
    Icon: SpecialtyTherapyIcon,
  },
  {
    value: 'medical',
    label: 'Medical and wellness',
    description: 'Primary care, urgent care, wellness clinics',
    Icon: SpecialtyMedicalIcon,
  },
  {
    value: 'chiro',
    label: 'Chiropractic and physical therapy',
    description: 'Rehab, sports medicine, pain management',
    Icon: SpecialtyChiroIcon,
  },
  {
    value: 'medspa',
    label: 'Dermatology and med spa',
    description: 'Skincare, aesthetics, cosmetic treatments',
    Icon: SpecialtySpaIcon,
  },
  { value: 'custom', label: 'Start from scratch', description: 'Write your own', Icon: PencilIcon },
] as const

interface StartViewProps {
  admin: boolean
  chat: WebsiteChat
  /**
   * Typed from the hook's own result, so the caller shares the details it has loaded and this view
   * needn't load them again.
   */
  business: ReturnType<typeof useBusinessDetails>
  onOpenDetails: () => void
}

/** The practice type from which the chat gets its words. */
export function StartView({ admin, chat, business, onOpenDetails }: StartViewProps) {
  // A type is preselected, so the button never runs without one, even if no card is touched.
  const [type, setType] = useState<AgentType>('therapy')
  // Two errors can reach the one line at the bottom: that of the start comes first, and the chat's
  // general error shows only when the start has none.
  const { start, error, config } = chat

  // Says why the button is disabled, or what the chat will draw on. The missing admin right comes
  // first, since someone without it gains nothing from being asked for a website.
  function note() {
    if (!admin) return 'Only owners and admins can set up website chat.'
    // The same test disables the button, so the two must change together. Trimming makes a website
    // of "  " count as missing, and so do details that haven't loaded.
    if (!business.data?.website?.trim()) return <WebsiteMissing business={business} onOpenDetails={onOpenDetails} />
    return 'It uses what your AI receptionist already knows about your practice.'
  }

  // Cancel appears only for a chat that has been started before: chooseType(false) leads back to
  // its setup, and on a first start there is no setup to go back to.
  return (
    <SectionLayout {...HEAD}>
      <SettingsSection
        title="What kind of practice is this for?"
        description="We’ll set up the chat’s name, tone and first message for you. You can change all of it after."
      >
        <CardBody>
          <RadioCardGroup
            aria-label="Practice type"
            options={TYPES.map(({ Icon, ...option }) => ({
              ...option,
              disabled: !admin || start.busy,
              meta: <Icon size={20} />,
            }))}
            value={type}
            onChange={setType}
          />
          <RowEnd>
            <ActionButton
              look="filled"
              disabled={!admin || !business.data?.website?.trim() || start.busy}
              onClick={() => start.run(type)}
            >
              {start.busy ? 'Setting up…' : 'Set up chat'}
            </ActionButton>
            {config && isStarted(config) && (
              <LinkButton disabled={start.busy} onClick={() => chat.chooseType(false)}>
                Cancel
              </LinkButton>
            )}
            <p className="kivo-text-quiet">{note()}</p>
          </RowEnd>
        </CardBody>
      </SettingsSection>
      <ErrorLine>{start.error ?? error?.text}</ErrorLine>
    </SectionLayout>
  )
}
