import { BaseContentInterface } from '../base.ts';

export declare class ContactContent extends BaseContentInterface {}
