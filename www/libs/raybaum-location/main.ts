import { define } from '../elements/base.ts';
import { publish } from '../elements/bridge.ts';
import { indicatorInputs, RaybaumIndicatorComponent } from './indicator/element.ts';
import { RaybaumLocationComponent } from './screen/element.ts';
import { RaybaumSelectComponent } from './screen/select.ts';

const sheets = import.meta.glob<string>('./**/*.css', { eager: true, query: '?inline', import: 'default' });

// Only once: a host may load the script again, and the elements keep the services of the first time.
if (!customElements.get('raybaum-indicator')) {
  document.head.append(
    Object.assign(document.createElement('style'), { textContent: Object.values(sheets).join('\n') }),
  );
}
define('vx-raybaum-select', RaybaumSelectComponent);
publish('raybaum-location', {}, (element) => new RaybaumLocationComponent(element));
publish('raybaum-indicator', indicatorInputs, (...parts) => new RaybaumIndicatorComponent(...parts));
