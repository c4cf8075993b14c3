/** The first number of a practice is a moment; a further one isn't. */
export const showLineLiveMoment = ({ firstRun, activeLinesBefore }: { firstRun: boolean; activeLinesBefore: number }) =>
  firstRun && activeLinesBefore === 0
