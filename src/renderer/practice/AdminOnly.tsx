import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'

/** What a member sees who follows a link to a section for owners and admins. */
export const AdminOnly = (head: { title: string; sub: string }) => (
  <SectionLayout {...head}>
    <p>Only the practice owner or an admin can change these.</p>
  </SectionLayout>
)
