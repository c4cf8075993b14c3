import type { NewTextBlock } from '#renderer/messages/texting/textingBlocks.ts'
import { MessageOffIcon } from '#ui/icons/icons.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

/** Stands in place of the form while nothing can be texted. */
export function BlockedPanel({
  title,
  lead,
  causes = [],
}: Pick<NewTextBlock, 'title' | 'lead'> & Partial<NewTextBlock>) {
  return (
    <div className="kivo-new-text__blocked" role="status">
      <MessageOffIcon size={28} />
      <h3 className="kivo-new-text__heading">{title}</h3>
      <p>{lead}</p>
      {causes.map((cause) => (
        <div key={cause.key} className="kivo-new-text__cause">
          <StatusDot tone="attention" />
          <p className="kivo-new-text__label">{cause.title}</p>
          <p>{cause.text}</p>
        </div>
      ))}
    </div>
  )
}
