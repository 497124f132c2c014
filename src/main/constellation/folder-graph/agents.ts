import { CONSTELLATION_SEATS, type SeatId } from '../../../shared/constellation/seats.ts'

interface Territory {
  /** Chooses the accent and the glyph of the agent's satellites. */
  bucket: string
  /** Spaces that are suggested where the folder holds too little for the agent. */
  areas: [string, string, string]
  /** Names of entries that are the agent's. */
  match: RegExp
}

const TERRITORIES: Record<SeatId, Territory> = {
  oskin: {
    bucket: 'mind',
    areas: ['Daily Brief', 'Boardroom', 'Priorities'],
    match:
      /^ops$|operations|kelvo|memory|priorit|boardroom|brief|automation|registry|^mind$|^agents?$|^inbox|daily|routing|launchagent|cron|workflow|^skills?$|clients?|customer|tenant|patient/i,
  },
  truvo: {
    bucket: 'outreach',
    areas: ['Campaigns', 'Copy & ICP', 'Pipeline'],
    match:
      /outreach|lead|campaign|email|smartlead|heyreach|ghl|crm|cold|pipeline|gtm|icp|copywrit|^copy$|^ads?$|^ads|meta|google.?ads|spend|performance|analytics|seo|aeo|attribution|funnel|roas|fatigue/i,
  },
  penfra: {
    bucket: 'finance',
    areas: ['P&L', 'Runway', 'Cohorts'],
    match:
      /finance|p&l|pnl|revenue|billing|invoice|zenoti|stripe|quickbooks|plaid|cohort|runway|budget|payroll|expense|accounting/i,
  },
  lumo: {
    bucket: 'creative',
    areas: ['Content', 'Video', 'Brand'],
    match:
      /content|creative|video|image|brand|design|render|asset|studio|photo|media|^social|carousel|reel|caption|graphic/i,
  },
  hadrel: {
    bucket: 'internal',
    areas: ['Repo Substrate', 'Automation Spine', 'Verify Loops'],
    match:
      /engineering|refactor|^lint$|substrate|scaffold|codebase|^code$|verify.?loop|routing.?lib|repo.?health|^artificer$/i,
  },
  wescot: {
    bucket: 'research',
    areas: ['Market Intel', 'Competitors', 'Synthesis'],
    match:
      /research|recon|market|competitor|intel|news|synthesis|study|benchmark|transcript|voc|trend|scan/i,
  },
  ithra: {
    bucket: 'internal',
    areas: ['HIPAA', 'Ad Review', 'Audits'],
    match:
      /security|compliance|hipaa|ftc|audit|legal|contract|privacy|credential|secret|infra|devops|config|isolation|^lib$|scripts?/i,
  },
  ilvo: {
    bucket: 'personal',
    areas: ['Inbox', 'Calendar', 'Onboarding'],
    match: /personal|life|family|health|^calendar|principal|onboarding|vip|travel|errand/i,
  },
}

export const AGENTS = CONSTELLATION_SEATS.map((seat) => ({ ...seat, ...TERRITORIES[seat.id] }))

export type GraphAgent = (typeof AGENTS)[number]

/** The agent that an entry belongs to: the first that claims its name, else that of operations. */
export function ownerFor(entryName: string): SeatId {
  return AGENTS.find((agent) => agent.match.test(entryName))?.id ?? 'oskin'
}
