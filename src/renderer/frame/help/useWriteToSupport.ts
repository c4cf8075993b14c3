import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'

import { supportMail } from './supportMail.ts'

/** Starts an e-mail to support about that subject. */
export function useWriteToSupport(): (subject: string) => void {
  const openLink = useOpenLink()
  return (subject) => openLink(supportMail(subject))
}
