/** For settings that are saved whole, where "Check before you try again" would ask for nothing useful. */
export const UNSURE_SAVE = { UNKNOWN: 'Kivo can’t tell whether that was saved. Try again to make sure.' }
