export interface SeededAgent {
  id: string
  name: string
  role: string
  status: string
  color: string
  domains: { primary: string }
  owns: string
}

/** The roster of a Core that nobody has edited yet, in display order. */
export const AGENTS: readonly SeededAgent[] = [
  {
    id: 'oskin',
    name: 'Oskin',
    role: 'COO - Operations',
    status: 'active',
    color: '#f97316',
    domains: { primary: 'operations' },
    owns: 'The ops spine: daily priorities, boardroom, cross-agent routing, finance kelvo, pipeline oversight, calendar, and devops health. Also the PA/EA seat.',
  },
  {
    id: 'truvo',
    name: 'Truvo',
    role: 'CMO - Growth & Copywriting',
    status: 'active',
    color: '#2563eb',
    domains: { primary: 'growth' },
    owns: 'Lead acquisition and growth top-to-bottom: ICP, campaigns, outreach + ad copy, reply triage, pipeline hand-offs, AEO/SEO, and performance marketing directly (Google + Meta ads, kill/scale reviews, spend deltas).',
  },
  {
    id: 'lumo',
    name: 'Lumo',
    role: 'Creative Director',
    status: 'active',
    color: '#f472b6',
    domains: { primary: 'creative' },
    owns: 'All creative production: brand taste, images, video, carousels, and the designer-facing review loop.',
  },
  {
    id: 'penfra',
    name: 'Penfra',
    role: 'CFO - Finance',
    status: 'active',
    color: '#a16207',
    domains: { primary: 'finance' },
    owns: 'Finance: monthly P&L, runway, cohort spend, vendor + subscription audits, zero-spend reviews, and financial reporting.',
  },
  {
    id: 'ithra',
    name: 'Ithra',
    role: 'Compliance Officer',
    status: 'active',
    color: '#e11d48',
    domains: { primary: 'compliance' },
    owns: 'HIPAA reviews, FTC ad-copy compliance, contract redlines, privacy audits, the security/PHI guard, and high/critical escalations.',
  },
  {
    id: 'ilvo',
    name: 'Ilvo',
    role: 'Inside Sales - Appointment Setting',
    status: 'active',
    color: '#a855f7',
    domains: { primary: 'support' },
    owns: 'Inside sales and appointment setting: reply-drafting, follow-up pipelines, booking, speed-to-lead, and shared pipeline watch with Oskin and Truvo.',
  },
  {
    id: 'hadrel',
    name: 'Hadrel',
    role: 'Artificer / Dev & Engineering',
    status: 'active',
    color: '#14b8a6',
    domains: { primary: 'engineering' },
    owns: 'Dev and engineering: the repo substrate, the automation spine, and the build/audit/verify loops the other seats run on. Builds tools; never makes their domain calls.',
  },
  {
    id: 'wescot',
    name: 'Wescot',
    role: 'Research Analyst',
    status: 'active',
    color: '#22c55e',
    domains: { primary: 'research' },
    owns: "Research: market intel, competitor profiles, voice-of-customer mining, news synthesis, and deep research, fed up to Truvo and into Oskin's daily brief.",
  },
]

export const BRANCHES = {
  operations: {
    label: 'Operations',
    kind: 'system',
    desc: 'Daily operating rhythm and execution.',
  },
  growth: {
    label: 'Growth',
    kind: 'system',
    desc: 'Pipeline, copy, acquisition, and customer motion.',
  },
  creative: { label: 'Creative', kind: 'system', desc: 'Brand, visuals, content, and production.' },
  finance: { label: 'Finance', kind: 'system', desc: 'Runway, revenue, and financial control.' },
  compliance: {
    label: 'Compliance',
    kind: 'system',
    desc: 'Security, policy, approvals, and risk.',
  },
}

/** Kinds of action that always wait for a human. */
export const HUMAN_GATES = ['money', 'credentials', 'external-send', 'judgment']
