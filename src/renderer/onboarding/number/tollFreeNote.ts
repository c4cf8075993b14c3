/**
 * Gives the waiting times for texting, which FindStep shows once toll-free is switched on or such
 * a number is selected.
 */
export const TOLL_FREE_CHOICE_NOTE =
  'Toll-free numbers need a one-time carrier verification before they can text (usually 1–2 weeks). Local numbers are usually approved in 1–3 business days.'
