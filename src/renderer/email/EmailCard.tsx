export { EmailCard } from '#renderer/practice/EmailCard.tsx'
