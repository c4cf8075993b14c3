/*
 * Draws a block for reading, by its type, with every piece of rich text going through Runs. Button
 * labels and links are drawn as plain spans, so a click on them opens nothing. Pictures are looked
 * up by id in the map that the caller passes in.
 */
import './blockView.css'
import {
  BLOCK_FIELD_LABELS,
  BLOCK_LINK_FIELD_LABELS,
  type BlockLink,
  type EmailBlock,
  type RichRun,
} from '#shared/email/email.ts'
import type { EmailImage } from '#shared/email/emailImages.ts'
import { cx } from '#ui/cx.ts'
import { ImageIcon } from '#ui/icons/icons.ts'

interface BlockViewProps {
  block: EmailBlock
  images: ReadonlyMap<string, EmailImage>
}

/** A block as it looks in the e-mail. */
export function BlockView({ block, images }: BlockViewProps) {
  switch (block.type) {
    case 'heading': {
      // Level 1 becomes h2 and level 2 becomes h3, so no block puts an h1 on the page.
      const Heading = block.level === 1 ? 'h2' : 'h3'
      return (
        <Heading className={cx('kivo-block-view__heading', block.level === 2 && 'kivo-block-view__heading--small')}>
          <Runs runs={block.text} />
        </Heading>
      )
    }
    case 'text':
      return (
        <p className="kivo-block-view__text">
          <Runs runs={block.text} />
        </p>
      )
    case 'button':
      return (
        <div>
          <span className="kivo-block-view__button">
            <Runs runs={block.label} />
          </span>
          <span className="kivo-text-caption kivo-block-view__target">Goes to {linkSummary(block.href)}</span>
        </div>
      )
    case 'image': {
      // The lookup fails both when no image was chosen and when the map lacks the id. An empty id
      // asks for an image; otherwise the description stands in, or "Image" if that is empty.
      const picture = images.get(block.image_id)
      return picture ? (
        <img
          className="kivo-block-view__image"
          src={picture.url}
          alt={block.alt}
          width={block.width}
          draggable={false}
        />
      ) : (
        <p className="kivo-block-view__no-image">
          <ImageIcon size={20} />
          {block.image_id ? block.alt || 'Image' : 'Choose an image'}
        </p>
      )
    }
    case 'divider':
      return <hr className="kivo-block-view__divider" aria-label="Divider" />
  }
}

const linkSummary = (link: BlockLink) => (link.kind === 'field' ? BLOCK_LINK_FIELD_LABELS[link.name] : link.url)

/**
 * Runs have no id of their own, so their position is the key. That suffices because the spans hold
 * no state.
 */
const Runs = ({ runs }: { runs: readonly RichRun[] }) =>
  runs.map((run, place) => {
    if (run.t === 'field') {
      const title = run.fallback ? `If it’s empty: ${run.fallback}` : 'If it’s empty, nothing shows'
      return (
        <span key={place} className="kivo-block-view__field" title={title}>
          {BLOCK_FIELD_LABELS[run.name]}
        </span>
      )
    }
    if (run.t === 'link') {
      return (
        <span key={place} className="kivo-block-view__link">
          {run.value}
        </span>
      )
    }
    // Italic goes inside and bold outside, so a run with both becomes strong around em. The key
    // has to sit on the outer element.
    const words = run.italic ? <em>{run.value}</em> : run.value
    return run.bold ? <strong key={place}>{words}</strong> : <span key={place}>{words}</span>
  })
