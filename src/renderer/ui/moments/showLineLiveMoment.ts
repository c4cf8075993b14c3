/** Celebrates a practice's first number, but not later ones. */
export const showLineLiveMoment = ({ firstRun, activeLinesBefore }: { firstRun: boolean; activeLinesBefore: number }) =>
  firstRun && activeLinesBefore === 0
