import { templates } from '../../../../templates/templates.g.ts';
import { setClass } from '../../../core/dom/elements.ts';
import { handleClick } from '../../../core/dom/events.ts';
import { Locale } from '../../../core/locale.ts';
import type { PartsOf } from '../../../core/markup.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { ViewUtils } from '../../../core/view/view-utils.ts';
import { TabbedHeader } from '../../../widgets/tabs.ts';

const titles = { meetShare: 'Sharing', meetParticipants: 'Participants', meetInfo: 'MeetInfo' } as const;
type Section = keyof typeof titles;
const sections = Object.keys(titles) as Section[];

/** The screen's three sections. With room for a sidebar the stage stays, and the other two take turns beside it. */
export class MeetLayout {
  readonly frame: PartsOf<typeof templates.meetPage>;
  private section: Section = 'meetShare';
  private tabs: TabbedHeader<Section> | undefined;
  private hasSidebar: boolean | undefined;

  constructor(container: HTMLElement) {
    const { sidebarToggle } = (this.frame = ViewUtils.initElement(container, templates.meetPage));
    sidebarToggle.ariaLabel = Locale.S.ExpandMenu;
    handleClick(sidebarToggle, () =>
      this.show(this.section === 'meetShare' ? 'meetParticipants' : 'meetShare'),
    );
    this.followMode();
  }

  followMode(): void {
    const hasSidebar = Boolean(METRICS.currentMode?.meetSidebarW);
    if (hasSidebar === this.hasSidebar) return;
    this.hasSidebar = hasSidebar;
    setClass(this.frame.page, 'with-sidebar', hasSidebar);
    this.frame.tabs.replaceChildren();
    const tabs = (this.tabs = new TabbedHeader<Section>(this.frame.tabs));
    for (const section of hasSidebar ? sections.slice(1) : sections) {
      tabs.addTab(Locale.S[titles[section]], section, () => this.draw(section));
    }
    tabs.show();
    this.reset();
  }

  reset(): void {
    this.show(this.hasSidebar ? 'meetParticipants' : 'meetShare');
  }

  show(section: Section): void {
    const { tabs, chooser } = this.tabs!;
    const place = tabs.findIndex(({ data }) => data === section);
    if (place >= 0) chooser.index = place;
    this.draw(section);
  }

  private draw(shown: Section): void {
    const { frame, hasSidebar } = this;
    this.section = shown;
    for (const section of sections) frame[section].hidden = section !== shown;
    if (hasSidebar) frame.meetShare.hidden = false;
    const isOpen = shown !== 'meetShare';
    frame.tabs.hidden = Boolean(hasSidebar) && !isOpen;
    frame.sidebarToggle.ariaExpanded = String(isOpen);
  }
}
