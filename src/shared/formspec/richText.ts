const FORMATTING_TAG = /<\/?(?:p|br|div|span|strong|b|em|i|u|a|ul|ol|li|h[1-6])(?:\s[^<>]*)?\/?>/i

/** Only formatting tags make a paragraph markup, so that "<your name>" stays as it was typed. */
export const isRichText = (text: string): boolean => FORMATTING_TAG.test(text)
