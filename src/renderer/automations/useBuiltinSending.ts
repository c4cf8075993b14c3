/*
 * Works out whether a built-in message goes out, by joining the sending facts with the state of
 * the links it depends on. readLinks gathers packets, forms, journey settings and booking pages;
 * useBrokenLinks turns them into a check per automation, and useBuiltinSending hands its result to
 * sendingOf as "broken".
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { sendingOf, type Sending } from '#renderer/practice/reminders/sending.ts'
import { useSendingFacts } from '#renderer/practice/reminders/useSendingFacts.ts'
import type { BuiltinAutomation } from '#shared/email/emailAutomations.ts'

import { readBookingPages } from './bookingPages.ts'
import { brokenJourney, brokenPacket } from './brokenLinks.ts'
import { useInquiryForms } from './inquiryForms.ts'

async function readLinks() {
  const { clientJourney, formsPackets } = window.kivo
  // Each read catches its own failure, so one that fails leaves the others usable. The undefined
  // or null left in its place stands for "unknown", not for an empty list.
  const [packets, forms, journey, pages] = await Promise.all([
    formsPackets.list().catch(() => undefined),
    formsPackets.forms().catch(() => undefined),
    clientJourney.getSettings().catch(() => null),
    readBookingPages().catch(() => undefined),
  ])
  return { packets, forms, journey, pages }
}

/** What is wrong with the link that a built-in message carries, or with what starts it. */
export function useBrokenLinks() {
  const { data: links } = useLoad({ key: ['automations', 'links'], load: readLinks, live: { pollMs: false } })
  const inquiryForms = useInquiryForms()
  return ({ key, settings }: BuiltinAutomation) => {
    if (key === 'welcome_packet') return brokenPacket(settings.bundle_id, links?.packets, links?.forms)
    // Journey settings that are still loading or couldn't be read give null, so no fault is
    // reported on a guess.
    return key === 'client_journey' && links?.journey ? brokenJourney(links.journey, links.pages, inquiryForms) : null
  }
}

/** Whether a built-in message goes out right now. */
export function useBuiltinSending(): (builtin: BuiltinAutomation) => Sending {
  const facts = useSendingFacts()
  const brokenLink = useBrokenLinks()
  return (builtin) => sendingOf({ ...builtin, broken: brokenLink(builtin) }, facts)
}
