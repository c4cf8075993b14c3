import { Banner } from '#ui/Banner.tsx'

/** For whoever is about to give up a number: it can go along to another phone company. */
export const MoveNumberFirst = ({ onMoveNumber }: { onMoveNumber: () => void }) => (
  <Banner tone="info" title="Switching to another phone company?" action="Move this number" onAction={onMoveNumber}>
    Don’t remove the line. Move the number first, then it goes with you.
  </Banner>
)
