/** In a query of calls: the last digits of the other party's number. An index holds them. */
export const LAST_DIGITS = `substr(iif(direction = 'outbound', to_number, from_number), -10)`
