/** An access token with these claims; nobody checks its signature here. */
export const testToken = (claims: object): string => `.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.`
