/*
 * Shows a standing notice with a title, a lead, the words of a refused text if there are some, and
 * one block per cause. Two cause keys, 'no line' and 'registration', also bring a link to the page
 * that deals with them; a cause with another key shows its words alone.
 */
import { navigateTo, TEXTING_PATH } from '#renderer/frame/shell/navigation.ts'
import type { NewTextBlock } from '#renderer/messages/texting/textingBlocks.ts'
import { MessageOffIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

/**
 * Causes are optional here because a pause of texting has just a title and a lead, and uses this
 * same panel.
 */
interface BlockedPanelProps extends Omit<NewTextBlock, 'causes'> {
  causes?: NewTextBlock['causes']
  /** The words of a text that was refused. They would be lost with the form. */
  unsent?: string | undefined
}

/** Stands in place of the form while nothing can be texted. */
export function BlockedPanel({ title, lead, causes = [], unsent }: BlockedPanelProps) {
  // The quote is focusable, so the words can be reached by keyboard as well.
  return (
    <div className="kivo-new-text__blocked" role="status">
      <MessageOffIcon size={28} />
      <h3 className="kivo-new-text__heading">{title}</h3>
      <p>{lead}</p>
      {unsent && (
        <>
          <p className="kivo-new-text__label">Your text wasn’t sent. Copy it to send it later.</p>
          <blockquote className="kivo-new-text__preview" tabIndex={0}>
            {unsent}
          </blockquote>
        </>
      )}
      {causes.map((cause) => (
        <div key={cause.key} className="kivo-new-text__cause">
          <StatusDot tone="attention" />
          <p className="kivo-new-text__label">{cause.title}</p>
          <p>{cause.text}</p>
          {cause.key === 'no line' && <LinkButton onClick={() => navigateTo('/lines')}>Open Lines</LinkButton>}
          {cause.key === 'registration' && (
            <LinkButton onClick={() => navigateTo(TEXTING_PATH)}>Texting registration</LinkButton>
          )}
        </div>
      ))}
    </div>
  )
}
