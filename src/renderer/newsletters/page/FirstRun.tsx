/*
 * Offers the designs as a start, with a blank newsletter as the way that needs none of them.
 */
import { DesignList } from '#renderer/newsletters/start/DesignList.tsx'
import { useNewsletterDesigns } from '#renderer/newsletters/useNewsletters.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

/** Before the first newsletter: something to begin with. `onStart` opens the start screen, with a design or without. */
export function FirstRun({ onStart }: { onStart: (designId?: string) => void }) {
  // The blank start stands outside these states: while designs load or after they fail, it still
  // works. It calls onStart without an id, where a picked design passes its own.
  const designs = useNewsletterDesigns()
  return (
    <section aria-label="Your first newsletter">
      <h2 className="kivo-text-heading">Write your first newsletter</h2>
      <p className="kivo-text-quiet">Pick a design to start from. It already has your logo, colour and words.</p>
      {designs.data && <DesignList designs={designs.data.designs} onPick={onStart} />}
      {designs.loading && <SkeletonList rows={2} label="Loading designs" />}
      <p>
        {designs.failed && 'The designs didn’t load. '}
        <LinkButton onClick={() => onStart()}>Start blank</LinkButton>
      </p>
    </section>
  )
}
