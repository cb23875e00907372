import { setClass } from '../../../core/dom/elements.ts';
import { dropdown, type DropdownLink } from '../../../widgets/menus/dropdown.ts';
import type { Option } from './options.ts';
import type { Choice } from './preselect.ts';

/** One of the editor's lists. A device that is logged off shows in it, and can't be chosen. */
export class ChoiceDropdown extends dropdown<Option> {
  constructor(label: string, container: Node, onPick: (option: Option) => void, link?: DropdownLink) {
    super(label, container, onPick, link, { customLabelField: 'label' });
    const { itemRenderFunc, selectHandler } = this.optionChooser;
    this.optionChooser.itemRenderFunc = (row, option, ...rest) => {
      itemRenderFunc?.(row, option, ...rest);
      if (!option.isOffline) return;
      row.classList.add('Offline', 'Offline-Image');
      row.ariaDisabled = 'true';
    };
    this.optionChooser.selectHandler = (index, ...rest) =>
      this.optionList[index]?.isOffline ? this.dismiss() : selectHandler?.(index, ...rest);
  }

  show({ options, chosen }: Choice): void {
    this.updateOptions([...options], chosen ? options.indexOf(chosen) : -1, chosen?.label);
    setClass(this.dropdownContent, 'Offline-Image', chosen?.isOffline);
  }
}
